/*
 * Checks in a real browser how CSS colours and pixels under a pointer are read. Pictures are
 * placed at the page's corner, so client coordinates can be worked out by hand.
 */
import { afterEach, expect, test } from 'vitest'
import { colorToHex, LOUPE_SIDE, pickColorAtPointer } from './color-sampling'

afterEach(() => document.body.replaceChildren())

// The limit is an alpha of 128 out of 255: 40% is 102 and counts as none, 60% is 153, and the last
// one's `88` is 136.
test.each([
  ['', null],
  ['transparent', null],
  ['rgb(255 0 0 / 40%)', null],
  ['rgb(255 0 0 / 60%)', '#ff0000'],
  ['rebeccapurple', '#663399'],
  ['#0f08', '#00ff00'],
])('reads the colour %j as %s', (color, hex) => expect(colorToHex(color)).toBe(hex))

/** Red on the left half, blue on the right. */
function paintHalves(width: number, height: number): HTMLCanvasElement {
  const canvas = Object.assign(document.createElement('canvas'), { width, height })
  const context = canvas.getContext('2d')!
  context.fillStyle = 'red'
  context.fillRect(0, 0, width / 2, height)
  context.fillStyle = 'blue'
  context.fillRect(width / 2, 0, width / 2, height)
  return canvas
}

test('picks the pixel under the pointer, and none beside a picture that is fitted in', async () => {
  const image = new Image()
  image.src = paintHalves(40, 20).toDataURL()
  // Before decoding, the image has no natural size and nothing could be picked.
  await image.decode()
  Object.assign(image.style, {
    position: 'fixed',
    top: '0',
    left: '0',
    width: '200px',
    height: '200px',
    objectFit: 'contain',
  })
  document.body.append(image)
  const pick = (clientX: number, clientY: number) => pickColorAtPointer(image, { clientX, clientY })
  // 40 by 20 fitted into 200 by 200 is shown 200 by 100, from y 50 to 150, so y 20 lies above it.
  expect(pick(100, 20)).toBeNull()
  expect(pick(50, 100)?.hex).toBe('#ff0000')
  const middle = Math.floor(LOUPE_SIDE / 2)
  // Far enough from the edges, the pixel stands in the middle of the loupe.
  expect(pick(150, 100)).toMatchObject({ hex: '#0000ff', loupe: { rx: middle, ry: middle } })
  // At the last pixel the loupe stops at the picture's edge and the pixel moves into its corner.
  expect(pick(200, 150)?.loupe).toMatchObject({ rx: LOUPE_SIDE - 1, ry: LOUPE_SIDE - 1 })
})

test('picks from a picture smaller than the loupe, but not where it is see-through', () => {
  const canvas = paintHalves(4, 2)
  Object.assign(canvas.style, { position: 'fixed', top: '0', left: '0', width: '40px', height: '20px' })
  document.body.append(canvas)
  const at = { clientX: 40, clientY: 20 }
  // The loupe can't move here, so the position in it is that of the pixel in the picture: 3 and 1.
  expect(pickColorAtPointer(canvas, at)).toMatchObject({ hex: '#0000ff', loupe: { rx: 3, ry: 1 } })
  canvas.getContext('2d')!.clearRect(3, 1, 1, 1)
  expect(pickColorAtPointer(canvas, at)).toBeNull()
})
