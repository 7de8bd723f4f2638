import { expect, test } from 'vitest'
import type { Scene } from '../../timeline/scene/scene'
import { halvePictures } from './halves'
import type { Media } from './protocol'

test('photos in modules are halved as long as none of the pixels that are visible get lost', () => {
  const url = 'http://127.0.0.1:1/efile/photo'
  const chosen = ({ width = 600, enlarged = 1, size = 1, scaleX = 1, name = 'photo.jpg', kind = 'ui-component' }) => {
    const image = {
      srcset: '',
      sizes: '',
      offsetWidth: width,
      offsetHeight: 400,
      getAttribute: () => url,
      getBoundingClientRect: () => ({ width: width * enlarged, height: 400 * enlarged }),
    }
    const clip = { kind, start_frame: 0, transform: { scaleX } },
      layer = { clip, root: { querySelectorAll: () => [image] } } as unknown as Parameters<typeof halvePictures>[0],
      media = { photo: { url, name, kind: 'image', ratio: 1.5, height: 4000 } as Media }
    halvePictures(layer, media, { tracks: [clip] } as unknown as Scene, size)
    return [image.srcset.replace(url, ''), image.sizes]
  }
  expect(chosen({})).toEqual(['?half=3 1w', '8px'])
  expect(chosen({ enlarged: 1.2 })).toEqual(['?half=3 1w', '8px']) // a card that drops onto a table
  expect(chosen({ enlarged: 3 })).toEqual(['?half=2 1w', '4px'])
  expect(chosen({ size: 2 })).toEqual(['?half=2 1w', '4px'])
  expect(chosen({ scaleX: 4 })).toEqual(['?half=1 1w', '2px'])
  for (const whole of [{ width: 4000 }, { width: 0 }, { name: 'logo.svg' }, { kind: 'camera' }])
    expect(chosen(whole)).toEqual(['', ''])
})
