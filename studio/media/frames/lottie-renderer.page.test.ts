/*
 * Runs the renderer on a real 100 × 100 canvas and judges it by the pixels it leaves there.
 * `serve` turns content into an address for the tests that load a file, and `open` waits until a
 * renderer is ready and gives back ways to read its canvas. Both clean up when the test ends. The
 * cases go from seeking, slots, archives and themes to animations that ask for endless work and
 * files that can't be played.
 */
import { strToU8, zipSync } from 'fflate'
import { expect, it, onTestFinished, vi } from 'vitest'
import {
  makeLottie,
  makeLottieFill,
  makeLottieLayer,
  makeLottieRepeater,
  makeLottieSquare,
  makeLottieText,
  makeSlidingSquare,
} from './lottie-fixture'
import {
  type LottieRendererOptions,
  loadLottieAnimation,
  loadLottieTheme,
  openLottieRenderer,
} from './lottie-renderer'

const RED = makeLottieFill([1, 0, 0])
const RED_SLOT = makeLottieFill([1, 0, 0], { c: { sid: 'paint', a: 0, k: [1, 0, 0, 1] } })

function serve(content: object | Uint8Array): string {
  const bytes = content instanceof Uint8Array ? content : strToU8(JSON.stringify(content))
  const url = URL.createObjectURL(new Blob([bytes as BlobPart]))
  onTestFinished(() => URL.revokeObjectURL(url))
  return url
}

/**
 * Options are spread last, so a test can replace `data`, even with undefined when the file is to
 * come from `src`. A test may destroy the renderer itself, so `destroy` has to bear a second call.
 */
async function open(animation: object, options: Partial<LottieRendererOptions> = {}) {
  const canvas = new OffscreenCanvas(100, 100)
  const renderer = openLottieRenderer({ canvas, data: JSON.stringify(animation), ...options })
  onTestFinished(() => renderer.destroy())
  await renderer.ready
  const pixels = () => canvas.getContext('2d')!.getImageData(0, 0, 100, 100).data
  return {
    renderer,
    // Red, green, blue and alpha of one pixel, each 0 to 255.
    colorAt: (x: number, y: number) => [...pixels().slice((y * 100 + x) * 4, (y * 100 + x) * 4 + 4)],
    // Counts the pixels that are not fully transparent, by looking at each fourth byte, the alpha.
    ink: () => pixels().filter((value, at) => at % 4 === 3 && value > 0).length,
  }
}

it('draws any frame when it is asked for', async () => {
  const { renderer, colorAt } = await open(makeSlidingSquare())
  expect([renderer.isLoaded, renderer.totalFrames]).toEqual([true, 60])
  // The 20 px square has its middle at 10, 90 and, halfway through an even ease, 50. Going back
  // from 59 to 29.5 shows that frames need not be asked for in order.
  const shown = [0, 59, 29.5].map((frame) => {
    renderer.renderFrame(frame)
    return [10, 50, 89].map((x) => colorAt(x, 50)[0])
  })
  expect(shown).toEqual([
    [255, 0, 0],
    [0, 0, 255],
    [0, 255, 0],
  ])
  // Frame 0 would leave the middle empty; it stays red from frame 29.5, so a destroyed renderer no
  // longer draws.
  renderer.destroy()
  renderer.renderFrame(0)
  expect(colorAt(50, 50)[0]).toBe(255)
})

it('sets the slots whose kind fits, and leaves the others', async () => {
  const slots = {
    size: { p: { a: 0, k: [100, 100] } },
    fade: { p: { a: 0, k: 100 } },
    side: { p: { a: 0, k: [50, 50] } },
  }
  const ks = { s: { sid: 'size', a: 0, k: [100, 100] }, o: { sid: 'fade', a: 0, k: 100 } }
  const square = { ...makeLottieSquare(), s: { sid: 'side', a: 0, k: [10, 10] } }
  const animation = makeLottie([makeLottieLayer([square, RED], { ks })], { slots })
  // The slot's side of 50 wins over the square's own 10: 50 × 50 = 2500 pixels.
  expect((await open(animation)).ink()).toBe(2500)
  // `size` holds a pair, so the single number 20 is ignored and the area stays. `fade` takes 50,
  // which halves the alpha of 255 to 127.
  const { ink, colorAt } = await open(animation, { slots: { size: 20, fade: 50, unknown: 1 } })
  expect([ink(), colorAt(50, 50)[3]]).toEqual([2500, 127])
  // A pair fits: 20 % of 50 is 10, and 10 × 10 = 100 pixels.
  expect((await open(animation, { slots: { size: [20, 20] } })).ink()).toBe(100)
})

it('reads the wanted animation and theme of an archive, and draws text without its font', async () => {
  const rules = [{ id: 'paint', type: 'Color', value: [0, 0, 1], expression: 'for (;;);' }]
  const paint = { paint: { p: { a: 0, k: [1, 0, 0, 1] } } }
  const src = serve(
    zipSync({
      'manifest.json': strToU8(JSON.stringify({ animations: [{ id: 'title' }, { id: 'square' }] })),
      'animations/title.json': strToU8(JSON.stringify(makeLottie([makeLottieText('Hi')]))),
      'animations/square.json': strToU8(
        JSON.stringify(makeLottie([makeLottieLayer([makeLottieSquare(), RED_SLOT])], { slots: paint })),
      ),
      'themes/night.json': strToU8(JSON.stringify({ rules })),
    }),
  )
  // No animation is named here, and the text of `title`, first in the manifest, is what gets
  // drawn.
  const title = await open({}, { data: undefined, src })
  expect(title.ink()).toBeGreaterThan(100)
  const themeData = (await loadLottieTheme(src, 'night'))!
  // The rule's expression would never end, so it must be gone from the theme before the renderer
  // gets it.
  expect(themeData).not.toContain('for')
  expect(await loadLottieTheme(src, 'day')).toBeNull()
  const { colorAt } = await open((await loadLottieAnimation(src, 'square'))!, { themeData })
  // The theme's rule has the id of the slot that the fill refers to, so blue replaces the red.
  expect(colorAt(50, 50)).toEqual([0, 0, 255, 255])
})

const endless = { ...makeLottieSquare(), r: { a: 0, k: 0, x: 'for (;;);' } }
const star = {
  ty: 'sr',
  sy: 1,
  d: 1,
  pt: { a: 0, k: 1e9 },
  p: { a: 0, k: [0, 0] },
  r: { a: 0, k: 0 },
  ir: { a: 0, k: 20 },
  is: { a: 0, k: 0 },
  or: { a: 0, k: 40 },
  os: { a: 0, k: 0 },
}

// Every case covers the middle of the canvas in red, so one pixel shows that the drawing was
// finished and not just given up.
it.each([
  ['an endless expression', [endless, RED]],
  ['endless copies', [makeLottieSquare(), RED, makeLottieRepeater(1e9)]],
  ['endless points', [star, RED]],
])('is not held up by %s', { timeout: 20_000 }, async (_, shapes) => {
  const { renderer, colorAt } = await open(makeLottie([makeLottieLayer(shapes)]))
  renderer.renderFrame(5)
  expect(colorAt(50, 50)).toEqual([255, 0, 0, 255])
})

it('becomes ready without an animation when there is none, and plays the next file all the same', async () => {
  for (const method of ['error', 'warn'] as const) vi.spyOn(console, method).mockImplementation(() => {})
  const broken = { ty: 'gf', o: { a: 0, k: 100 }, t: 1, s: { a: 0, k: [0, 0] }, e: { a: 0, k: [9, 9] } }
  // Claims 1e9 colour stops, while its list holds two of four numbers each.
  const gradient = { ...broken, g: { p: 1e9, k: { a: 0, k: [0, 1, 0, 0, 1, 0, 1, 0] } } }
  const files = [
    { data: '{"w":' },
    { data: '[]' },
    { data: undefined, src: serve(strToU8('PK none')) },
    { data: JSON.stringify(makeLottie([makeLottieLayer([makeLottieSquare(), gradient])])) },
  ]
  for (const file of files) {
    // `open` waits for `ready`, so a file that fails must still resolve it; a rejection would end
    // the test here.
    const { renderer } = await open({}, file)
    renderer.renderFrame(3)
    expect([renderer.isLoaded, renderer.totalFrames]).toEqual([false, 1])
  }
  const closed = openLottieRenderer({ canvas: new OffscreenCanvas(1, 1), data: '{}' })
  // Destroyed before it could load: `ready` has to settle all the same, or whoever waits for it
  // would hang.
  closed.destroy()
  await closed.ready
  // The failures before it must leave nothing behind that keeps a good file from loading.
  expect((await open(makeSlidingSquare())).renderer.isLoaded).toBe(true)
})
