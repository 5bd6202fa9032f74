import { expect, it } from 'vitest'
import { lottieLosses } from './lottie-losses'

it('names the pictures that lie elsewhere and the layers whose expressions do not play', () => {
  const rotation = (x: string) => ({ r: { a: 0, k: 0, x } })
  const leftOut = lottieLosses({
    layers: [
      { ty: 2, nm: 'Photo', refId: 'far', ks: rotation("$bm_rt = loopOut('cycle');") },
      { ty: 2, refId: 'near' },
      { ty: 6, refId: 'sound' },
    ],
    assets: [
      { id: 'far', p: 'img_0.png', u: 'images/' },
      { id: 'near', p: 'data:image/png;base64,AA' },
      { id: 'sound', p: 'a.mp3' },
      { id: 'inner', layers: [{ ty: 4, nm: 'Lamp', ks: rotation('$bm_rt = time * 90;') }] },
    ],
  })
  expect(leftOut.map(({ part, layers }) => [part, layers])).toEqual([
    ['lottiePictures', ['img_0.png']],
    ['expressions', ['Lamp']],
  ])
})
