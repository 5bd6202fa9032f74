import { expect, it } from 'vitest'
import { testCanvas, testDevice } from '../pixels-fixture'
import { retainedSources } from './retained-sources'
import { RetainedSourceTextures, SourceTexturePool, textureUploadStats } from './source-textures'

it('uploads a picture once a frame, a retained one once for all frames', async () => {
  const device = await testDevice()
  const retained = new RetainedSourceTextures()
  const [kept, passing] = [testCanvas('#ff0000'), testCanvas('#00ff00')]
  retainedSources.add(kept)
  const frame = (colorSpace: PredefinedColorSpace = 'srgb') => {
    const pool = new SourceTexturePool(device, colorSpace, retained)
    const textures = [kept, passing, passing].map((source) => pool.of(source))
    expect(textures[1]).toBe(textures[2])
    pool.destroy()
    return textures
  }
  const [first, second, other] = [frame(), frame(), frame('display-p3')]
  expect(first[0]).toBe(second[0])
  expect(first[1]).not.toBe(second[1])
  expect(other[0]).not.toBe(first[0])
  expect(textureUploadStats.peakBytes).toBe(64 * 36 * 8)

  retainedSources.delete(kept)
  retained.prune()
  expect(retained.of(device, kept, 'display-p3')).not.toBe(other[0])
  retained.destroy()
})
