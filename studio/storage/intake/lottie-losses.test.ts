/*
 * Runs `lottieLosses` once over a small animation in which harmless layers stand beside lossy
 * ones. Photo's loop expression, the embedded picture, Soft's switched-off effect and Heap's merge
 * mode 2 must leave no note. Lamp lies in an asset's own layers, and Ring's merge inside a group,
 * so both need the search to go deeper.
 */
import { expect, it } from 'vitest'
import { lottieLosses } from './lottie-losses'

it('names the pictures that lie elsewhere and the layers that do not play as they should', () => {
  const rotation = (x: string) => ({ r: { a: 0, k: 0, x } })
  const leftOut = lottieLosses({
    layers: [
      { ty: 2, nm: 'Photo', refId: 'far', ks: rotation("$bm_rt = loopOut('cycle');") },
      { ty: 2, refId: 'near' },
      { ty: 6, nm: 'Music', refId: 'sound' },
      { ty: 4, nm: 'Ring', shapes: [{ ty: 'gr', it: [{ ty: 'mm', mm: 3 }] }] },
      { ty: 4, nm: 'Wiped', ef: [{ ty: 26, en: 1 }] },
      {
        ty: 4,
        nm: 'Soft',
        ef: [
          { ty: 26, en: 0 },
          { ty: 29, en: 1 },
        ],
        sy: [],
      },
      { ty: 5, nm: 'Title', sy: [{ ty: 1 }] },
      { ty: 4, nm: 'Heap', shapes: [{ ty: 'mm', mm: 2 }] },
    ],
    assets: [
      { id: 'far', p: 'img_0.png', u: 'images/' },
      { id: 'near', p: 'data:image/png;base64,AA' },
      { id: 'sound', p: 'a.mp3' },
      { id: 'inner', layers: [{ ty: 4, nm: 'Lamp', ks: rotation('$bm_rt = time * 90;') }] },
    ],
  })
  // Pictures lead because assets are checked before layers. Title joins the effects note that
  // Wiped opened, which therefore stands before the fonts.
  expect(leftOut.map(({ part, layers }) => [part, layers])).toEqual([
    ['lottiePictures', ['img_0.png']],
    ['lottieMedia', ['Music']],
    ['mergedPaths', ['Ring']],
    ['effects', ['Wiped', 'Title']],
    ['lottieFonts', ['Title']],
    ['expressions', ['Lamp']],
  ])
})
