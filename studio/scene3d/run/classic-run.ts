/*
 * Paints a run's layers onto one borrowed canvas where no GPU pass is given. The depth order
 * yields either cut pieces or whole layers, each named by its member's index in the run. A
 * member's picture is rendered on first need, kept for its later pieces, and drawn through a clip
 * where the piece is cut. The finished canvas passes to the caller.
 */
import { drawInTurn } from '@/base/canvas-pool'
import type { Point } from '@/base/geometry'
import type { PlaneFragment } from '@/gpu/compositing/plane-split'
import type { CameraRecord } from '../records'
import type { SceneRunOptions, SceneRunPicture } from './render-run'
import type { SceneRun } from './scene-runs'

/** px by which pieces reach over their edges, so that no seam shows between them. */
const OVERLAP = 0.5

/** The run as planes on a 2D canvas, the farthest first. */
export async function drawClassicRun(run: SceneRun, options: SceneRunOptions): Promise<SceneRunPicture> {
  const { canvasPool, size, scene, view = scene.camera } = options
  const order = options.orderOf(run)
  const { canvas, ctx } = canvasPool.acquire(size)
  const pictures = new Map<number, OffscreenCanvas>()
  const borrowed: OffscreenCanvas[] = []
  const pictureOf = async (source: number) => {
    if (pictures.has(source)) return pictures.get(source)
    const layer = await options.renderLayer(run.members[source]!, run.trackOrders[source]!)
    borrowed.push(...(layer?.poolCanvases ?? []))
    if (!layer) return undefined
    pictures.set(source, layer.source)
    await drawInTurn(layer.source)
    return layer.source
  }
  try {
    if (order.kind === 'fragments') {
      for (const fragment of order.fragments) {
        const picture = await pictureOf(fragment.source)
        if (picture) drawFragment(ctx, picture, fragment, view)
        await drawInTurn(canvas)
      }
    } else {
      const sources = order.kind === 'reorder' ? order.order : [...run.members.keys()]
      for (const source of sources) {
        const picture = await pictureOf(source)
        if (picture) ctx.drawImage(picture, 0, 0)
        await drawInTurn(canvas)
      }
    }
    return { source: canvas, poolCanvases: [canvas] }
  } catch (error) {
    canvasPool.release(canvas)
    throw error
  } finally {
    // These must stay borrowed until the loops end, since later fragments may draw the same
    // picture again.
    for (const picture of borrowed) canvasPool.release(picture)
  }
}

function drawFragment(
  context: OffscreenCanvasRenderingContext2D,
  picture: OffscreenCanvas,
  { points, whole }: PlaneFragment,
  { centre, zoom, orthographic }: CameraRecord,
): void {
  if (whole) {
    context.drawImage(picture, 0, 0)
    return
  }
  const outline = points.map(([x, y, depth]): Point => {
    // With zoom 100, a point at depth 200 gets scale 0.5, so x 40 lands 20 px right of the centre.
    // An orthographic scale ignores depth.
    const scale = orthographic?.scale ?? zoom / depth
    return { x: centre.x + x * scale, y: centre.y + y * scale }
  })
  const middle = {
    x: outline.reduce((sum, { x }) => sum + x, 0) / outline.length,
    y: outline.reduce((sum, { y }) => sum + y, 0) / outline.length,
  }
  context.save()
  context.beginPath()
  for (const { x, y } of outline) {
    // A corner 10 px from the middle moves out to 10.5. The 1 keeps a corner lying on the middle
    // from dividing by zero.
    const away = Math.hypot(x - middle.x, y - middle.y) || 1
    context.lineTo(x + ((x - middle.x) / away) * OVERLAP, y + ((y - middle.y) / away) * OVERLAP)
  }
  context.clip()
  context.drawImage(picture, 0, 0)
  // Lifts the clip, or the next fragment would be cut to this one's outline too.
  context.restore()
}
