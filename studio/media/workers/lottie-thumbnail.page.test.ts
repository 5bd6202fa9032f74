import { zipSync } from 'fflate'
import { beforeAll, expect, it, vi } from 'vitest'
import { renderLottieThumbnail } from './lottie-thumbnail'

/** A red square of half the size that shows between the frames 20 and 40 only. */
const ANIMATION = {
  ...{ v: '5.7.0', fr: 30, ip: 0, op: 60, w: 100, h: 100, nm: 'square', ddd: 0, assets: [] },
  layers: [
    {
      ...{ ty: 4, nm: 'square', ind: 1, ip: 20, op: 40, st: 0, sr: 1, bm: 0, ddd: 0, ao: 0 },
      ks: {
        o: { a: 0, k: 100 },
        r: { a: 0, k: 0 },
        p: { a: 0, k: [50, 50, 0] },
        a: { a: 0, k: [0, 0, 0] },
        s: { a: 0, k: [100, 100, 100] },
      },
      shapes: [
        { ty: 'rc', d: 1, s: { a: 0, k: [50, 50] }, p: { a: 0, k: [0, 0] }, r: { a: 0, k: 0 } },
        { ty: 'fl', c: { a: 0, k: [1, 0, 0, 1] }, o: { a: 0, k: 100 }, r: 1 },
      ],
    },
  ],
}

const json = new TextEncoder().encode(JSON.stringify(ANIMATION))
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
  const picture = await createImageBitmap(blob)
  const context = new OffscreenCanvas(40, 40).getContext('2d')!
  context.drawImage(picture, 0, 0)
  const [red, green, , alpha] = context.getImageData(20, 20, 1, 1).data
  expect([red! > 240, green! < 20, alpha]).toEqual([true, true, 255])
  expect(context.getImageData(2, 2, 1, 1).data[3]).toBe(0)
  const hosts = fetched.mock.calls.map(([address]) => new URL(String(address), location.href).host)
  expect(hosts.every((host) => host === '' || host === location.host)).toBe(true)
})

it('refuses what is no animation', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const url = URL.createObjectURL(new Blob(['{"w":']))
  await expect(renderLottieThumbnail(url, 40, 40)).rejects.toThrow()
})
