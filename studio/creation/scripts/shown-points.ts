import { boxMatrixOf, IDENTITY, invert, multiply } from '@/animation/values/box-matrix'
import { layerTransformAt } from '@/animation/values/layer-transform'
import type { Matrix2D, Point } from '@/base/geometry'
import type { TimelineItem } from '@/document/records'
import { nestedCompositionCanvas } from '@/executor/edits/scene/script-compositions'
import type { SceneLayer } from '@/executor/records'
import { type AnimationRun, keyframesOf, ownLayer, type SceneMotion } from './animation-run'
import { splitTurn } from './node-items'
import type { PictureRect } from './plan-fields'

type MovingScene = Pick<AnimationRun, 'canvas' | 'layers' | 'compositions'> & SceneMotion

/** A layer of the scene or of its precomps, and what takes its unit box to the canvas at a frame of the scene. */
interface ShownLayer {
  item: TimelineItem
  matrixAt(frame: number): Matrix2D
}

export function findShownLayer(scene: MovingScene, node: string): ShownLayer | undefined {
  const own = ownLayer(scene, node)
  if (own) return { item: own.item, matrixAt: (frame) => shownMatrix(scene, own, frame) }
  for (const composition of scene.compositions) {
    const canvas = nestedCompositionCanvas(composition, scene.canvas)
    const inner = findShownLayer({ ...composition.scene, canvas }, node)
    const holder = inner && ownLayer(scene, composition.node)
    if (!holder) continue
    const intoUnitBox = { ...IDENTITY, a: 1 / canvas.width, d: 1 / canvas.height }
    return {
      item: inner.item,
      matrixAt(frame) {
        const within = inner.matrixAt(frame - holder.item.from)
        return multiply(shownMatrix(scene, holder, frame), multiply(intoUnitBox, within))
      },
    }
  }
  return undefined
}

/** From the space in which the script places the layer to the canvas, with what its groups have moved by then. */
export function parentMatrix(scene: MovingScene, { parent }: SceneLayer, frame: number): Matrix2D {
  const holder = parent === undefined ? undefined : ownLayer(scene, parent)
  if (!holder) return IDENTITY
  const { item } = holder
  // Layers are bound to their group as it was laid out.
  const laidOut = { ...item, transform: splitTurn(item.transform).box }
  const atRest = layerTransformAt(laidOut, { canvas: scene.canvas, relativeFrame: 0 })
  const fromRest = invert(boxMatrixOf(atRest)) ?? IDENTITY
  return multiply(shownMatrix(scene, holder, frame), fromRest)
}

/** The middle of a part of the layer's picture, or of the layer, in its unit box. */
export function unitPointOf(item: TimelineItem, rect: PictureRect | undefined): Point {
  if (!rect) return { x: 0, y: 0 }
  const { width = 1, height = 1 } = item.transform ?? {}
  const { sourceWidth = item.compositionWidth ?? width, sourceHeight = item.compositionHeight ?? height } =
    item
  const [left, top, across, down] = rect
  return { x: (left + across / 2) / sourceWidth - 0.5, y: (top + down / 2) / sourceHeight - 0.5 }
}

/** From the layer's unit box to the space in which the script places it. */
export function ownMatrix(scene: MovingScene, item: TimelineItem, frame: number): Matrix2D {
  const keyframes = keyframesOf(scene, item.id)
  const { canvas } = scene
  return boxMatrixOf(layerTransformAt(item, { canvas, relativeFrame: frame - item.from, keyframes }))
}

function shownMatrix(scene: MovingScene, layer: SceneLayer, frame: number): Matrix2D {
  return multiply(parentMatrix(scene, layer, frame), ownMatrix(scene, layer.item, frame))
}
