// The body of a function with the parameter `account`, which runs first in each page of the window. It finds reels by
// their links, and sends them when the user asks for it. The page itself gets no other access.
const found = new Map() // by their codes, in the order in which they were seen
let scrolling = 0

function scan() {
    for (const link of document.querySelectorAll('a[href*="/reel/"], a[href*="/reels/"]')) {
        const code = link.getAttribute('href').match(/\/reels?\/([A-Za-z0-9_-]{5,28})(?:[/?]|$)/)?.[1]
        if (!code || code.toLowerCase() === 'reels') continue
        const picture = link.querySelector('img')
        const earlier = found.get(code)
        const caption = (picture?.alt ?? '').replace(/\s+/g, ' ').trim().slice(0, 72)
        found.set(code, {
            id: code,
            title: caption || earlier?.title || `Instagram Reel · ${code}`,
            // Pictures embedded in the page would make the address too long.
            thumb: (picture?.src.startsWith('https://') && picture.src) || earlier?.thumb || '',
        })
    }
    const button = document.getElementById('mivex-ig-import-btn')
    if (!button) return
    button.textContent = found.size
        ? `찾은 릴스 ${found.size}개 Mivex으로 가져오기`
        : '릴스를 찾는 중... (로그인 후 아래로 스크롤하세요)'
    button.disabled = !found.size
    button.style.opacity = found.size ? 1 : 0.55
}

function scroll(button) {
    clearInterval(scrolling)
    scrolling = scrolling
        ? 0
        : setInterval(() => {
              window.scrollBy({ top: 780, behavior: 'smooth' })
              scan()
          }, 900)
    button.textContent = scrolling ? '스크롤 정지' : '자동 스크롤'
}

function handOver() {
    scan()
    if (!found.size) return
    clearInterval(scrolling)
    const bytes = new TextEncoder().encode(JSON.stringify([...found.values()].slice(0, 180)))
    const data = btoa(Array.from(bytes, byte => String.fromCharCode(byte)).join(''))
    const plain = data.replaceAll('+', '-').replaceAll('/', '_').replaceAll('=', '')
    location.href = `https://reels.invalid/reels?d=${plain}`
}

// Sets styles and texts one by one, because the site's policy forbids markup with styles.
function add(parent, name, text, style) {
    const element = parent.appendChild(document.createElement(name))
    element.textContent = text
    element.style.cssText = style
    return element
}

function mount() {
    if (!document.body || document.getElementById('mivex-ig-bar')) return
    const bar = add(
        document.body,
        'div',
        '',
        'position:fixed;right:20px;bottom:20px;z-index:2147483647;max-width:360px;box-sizing:border-box;padding:16px;' +
            'border-radius:12px;background:#1b1b1b;color:#f2f2f2;font:14px/1.5 sans-serif;word-break:keep-all;box-shadow:0 8px 32px #0008',
    )
    bar.id = 'mivex-ig-bar'
    add(bar, 'div', `Mivex 인스타 릴스 수집기 (@${account})`, 'font-weight:600')
    add(
        bar,
        'div',
        '로그인 창이 뜨면 로그인한 뒤 아래로 스크롤해 원하는 만큼 불러오고 가져오기를 누르세요.',
        'margin:4px 0 12px;color:#b8b8b8',
    )
    const row = add(bar, 'div', '', 'display:flex;gap:8px')
    const button = 'padding:8px 12px;border:0;border-radius:8px;font:inherit;cursor:pointer;'
    const scroller = add(row, 'button', '자동 스크롤', `${button}background:#333;color:inherit;white-space:nowrap`)
    const importer = add(row, 'button', '릴스를 찾는 중...', `${button}background:#f2f2f2;color:#1b1b1b`)
    importer.id = 'mivex-ig-import-btn'
    scroller.onclick = () => scroll(scroller)
    importer.onclick = handOver
    scan()
}

function refresh() {
    mount()
    scan()
}

if (document.readyState === 'loading') document.addEventListener('DOMContentLoaded', mount)
else mount()
addEventListener('load', refresh)
setInterval(refresh, 800)
addEventListener('scroll', scan, { passive: true })
