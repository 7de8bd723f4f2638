// A piece of paper travels: a button becomes a ticket, the ticket a list, and the stub that is left carries the logo.
import { beats, ofBrand, picture, rows, sound, template, words, type Keyed } from '../form'
import { ems, fade, ground, part, partOf, photo, shape, text, together, wipe } from '../pieces'

const b = beats(120)
const paper = '#FBF4E6',
  ink = '#1D2A30' // paper is paper in every brand

export const focusPass = template({
  id: 'focus-pass',
  name: '탑승권',
  about: '버튼이 탑승권이 되고, 탑승권은 준비물이 되고, 남은 쪽이 로고를 걸고 내려옵니다',
  ratio: '1:1',
  music: 'bgm:bright:11',
  cover: '탑승권',
  takes: '탑승권',
  slots: {
    when: words('질문 위의 말', '금요일 밤 11:40'),
    asks: words('질문', '토요일에\n뭐 해?', '어디?', '이번 휴가에는\n어디로 갈까?'),
    button: words('버튼', '섬에 가기', '가기', '지금 바로 떠나기'),
    from: words('떠나는 곳', '뭍', '집', '인천국제공항'),
    to: words('닿는 곳', '솔섬', '밭', '울란바토르'),
    date: words('날짜', '1월 10일 토요일', '내일', '2월 28일 금요일'),
    time: words('때', '06:10', '', '23:55'),
    seat: words('자리', '12가', '', '2층 14나'),
    sea: picture('배경', 'ferry'),
    leaves: words('출항', '첫 배가\n떠납니다', '간다', '마지막 기차가\n곧 들어옵니다'),
    place: words('내릴 곳', '솔섬\n북쪽 나루', '역', '국립해양박물관\n뒤편 선착장'),
    bag: words('준비물 위의 말', '가방에'),
    things: rows('준비물', ['신분증', '멀미약', '현금 조금'], '물', '갈아입을 옷 두 벌'),
    name: ofBrand.name,
    call: ofBrand.call,
    logo: ofBrand.logo,
  },
  scenes: [
    {
      name: '질문',
      seconds: b(3),
      needs: ['asks'],
      sounds: [sound('typing', 0, 'begins')],
      pieces: ({ say, at, seconds, until }) => [
        text(say.when, {
          ...at({ x: 7, y: 7 }, { p: { y: 14 } }),
          size: 4.6,
          plain: true,
          opacity: 0.65,
          from: -1,
        }),
        button(say, at, until('버튼'), until('탑승권') || seconds),
      ],
    },
    {
      name: '버튼',
      seconds: b(2),
      needs: ['button'],
      sounds: [sound('click', b(1), 'hits')],
      pieces: ({ say, at, seconds, before }) => [before ? undefined : button({ ...say, asks: '' }, at, 0.35, seconds)],
    },
  ],
})
