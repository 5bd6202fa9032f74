/*
 * Renders a triangle to a thumbnail and samples two pixels, one on the model and one in a corner.
 */
import { expect, it } from 'vitest'
import { triangleGlb } from '@/assets/model-fixture'
import { MODEL_THUMBNAIL_SIZE, renderModelThumbnail } from './model-thumbnail'

it('shows the model in the middle of a dark picture', async () => {
  const glb = triangleGlb({ materials: [{ doubleSided: true }] })
  const blob = await renderModelThumbnail(glb, { min: [-2, 0, 0], max: [2, 8, 0] })
  const picture = await createImageBitmap(blob!)
  expect(picture).toMatchObject(MODEL_THUMBNAIL_SIZE)
  const context = new OffscreenCanvas(picture.width, picture.height).getContext('2d')!
  context.drawImage(picture, 0, 0)
  const brightness = (x: number, y: number) => context.getImageData(x, y, 1, 1).data[0]!
  expect(brightness(320, 220)).toBeGreaterThan(60)
  // The red of the ground is 0x16 = 22, which leaves some room for what JPEG compression changes.
  expect(brightness(40, 40)).toBeLessThan(40)
})
