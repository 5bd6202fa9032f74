/*
 * Draws a model once through the scene pass, over a dark ground, and encodes the canvas as a JPEG.
 * The bytes reach the pass by way of a temporary object URL, and both the URL and the loaded model
 * are given up afterwards, whether or not the drawing succeeds.
 */
import type { ModelSummary } from '@/assets/records'
import { context2D } from '@/base/canvas-pool'
import { multiply4 } from '@/base/matrix4'
import { fitModelBox } from '@/document/values/model-box'
import { requestCachedDevice } from '@/gpu/device'
import { defaultCamera, rotationMatrix, translation4 } from '../math/layer-model'
import { materialDefaults } from '../run/materials'
import { loadScene3DPass } from './load-pass'

export const MODEL_THUMBNAIL_SIZE = { width: 640, height: 360 }

const FILL = 0.62
const BACKGROUND = '#16191d'
const QUALITY = 0.85
/** Seen a little from above and from the side. */
const TURN = multiply4(rotationMatrix(-12, 0, 0), rotationMatrix(0, -25, 0))

/** A JPEG of the model on a dark ground; null without a GPU. */
export async function renderModelThumbnail(
  glb: Uint8Array,
  bounds: ModelSummary['bounds'],
): Promise<Blob | null> {
  if (typeof OffscreenCanvas === 'undefined') return null
  const device = await requestCachedDevice()
  const pass = device && (await loadScene3DPass(device))
  if (!pass) return null
  const { width, height } = MODEL_THUMBNAIL_SIZE
  const upright = fitModelBox(bounds, { height: height * FILL }, height)
  // The model is fitted to 62% of the height, 223.2 pixels. Only if that makes it wider than 0.62
  // × 640 = 396.8 is it fitted by width instead.
  const size = upright.width > width * FILL ? fitModelBox(bounds, { width: width * FILL }, height) : upright
  const aboutMiddle = multiply4(TURN, translation4(-size.width / 2, -size.height / 2, 0))
  const canvas = new OffscreenCanvas(width, height)
  const output = context2D(canvas)
  // Painted before the pass draws, because JPEG has no transparency to keep.
  output.fillStyle = BACKGROUND
  output.fillRect(0, 0, width, height)
  const src = URL.createObjectURL(new Blob([glb as BlobPart], { type: 'model/gltf-binary' }))
  // Used as key and media id alike, so that one `dropModel` can name both.
  const key = `thumbnail:${src}`
  try {
    await pass.render({
      width,
      height,
      frame: 0,
      fps: 30,
      colorSpace: 'srgb',
      camera: defaultCamera({ width, height }),
      planes: [],
      lights: [],
      solids: [],
      output,
      strict: true,
      models: [
        {
          key,
          mediaId: key,
          src,
          size,
          opacity: 1,
          trackOrder: 0,
          material: materialDefaults(),
          placement: multiply4(translation4(width / 2, height / 2, 0), aboutMiddle),
        },
      ],
      shadows: { quality: 'low', filter: 'pcf' },
    })
    // To read the picture sooner would hold up the page until the GPU is done.
    await device.queue.onSubmittedWorkDone()
    // Without this `await`, the `finally` block would run before the encoding is done.
    return await canvas.convertToBlob({ type: 'image/jpeg', quality: QUALITY })
  } finally {
    pass.dropModel(key)
    URL.revokeObjectURL(src)
  }
}
