/*
 * Renders one small animation, as plain JSON and zipped into a dotLottie archive, and checks the
 * pixels of the thumbnail that comes back. The page first gets a content security policy, so the
 * renderer has to work without making code from strings. Broken input must give null instead of an
 * error.
 */
import { zipSync } from 'fflate'
import { beforeAll, expect, it, vi } from 'vitest'
import { makeLottie, makeLottieFill, makeLottieLayer, makeLottieSquare } from '../frames/lottie-fixture'
import { renderLottieThumbnail } from './lottie-thumbnail'

/** A red square of half the size that shows between the frames 20 and 40 only. */
const square = makeLottieLayer([makeLottieSquare(), makeLottieFill([1, 0, 0])], { ip: 20, op: 40 })
const json = new TextEncoder().encode(JSON.stringify(makeLottie([square])))
const archive = zipSync({
  'manifest.json': new TextEncoder().encode(JSON.stringify({ version: '1.0', animations: [{ id: 'a' }] })),
  'animations/a.json': json,
})

/** As in the product, no script may make code. */
beforeAll(() => {
  const policy = document.createElement('meta')
  policy.httpEquiv = 'Content-Security-Policy'
  policy.content = "script-src 'self' 'wasm-unsafe-eval' 'unsafe-inline'; connect-src 'self' blob: ws:"
  document.head.append(policy)
  // Proves that the policy is in force before the tests rely on it.
  expect(() => new Function('')).toThrow()
})

it.each([
  ['Lottie', json],
  ['dotLottie', archive],
])('draws a %s file, with nothing from the network', async (_format, bytes) => {
  const fetched = vi.spyOn(globalThis, 'fetch')
  const url = URL.createObjectURL(new Blob([bytes as BlobPart]))
  const blob = await renderLottieThumbnail(url, 40, 40)
  URL.revokeObjectURL(url)
  const picture = await createImageBitmap(blob!)
  const context = new OffscreenCanvas(40, 40).getContext('2d')!
  context.drawImage(picture, 0, 0)
  const [red, green, , alpha] = context.getImageData(20, 20, 1, 1).data
  // The middle is red only if the chosen frame lies within the square's 20 to 40; the corner read
  // next must stay transparent.
  expect([red! > 240, green! < 20, alpha]).toEqual([true, true, 255])
  expect(context.getImageData(2, 2, 1, 1).data[3]).toBe(0)
  // The host of a `blob:` address is the empty string, so reading the animation itself passes.
  const hosts = fetched.mock.calls.map(([address]) => new URL(String(address), location.href).host)
  expect(hosts.every((host) => host === '' || host === location.host)).toBe(true)
})

it('has no picture of what is no animation', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  // JSON that breaks off, so loading cannot succeed.
  const url = URL.createObjectURL(new Blob(['{"w":']))
  expect(await renderLottieThumbnail(url, 40, 40)).toBeNull()
  URL.revokeObjectURL(url)
})
