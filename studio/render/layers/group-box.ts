/*
 * Paints a group's own box and clips layers to the boxes of the groups around them. Painting and
 * clipping build their outlines with the same two helpers, which bring stored radii and border
 * widths to the output scale, so that the edge of the clip meets the inner edge of the border.
 * Clipping takes two calls: first collect the groups around an item, then apply their boxes to a
 * context that the caller has saved.
 */
import type { CanvasSettings } from '@/animation/records'
import type { Canvas2D } from '@/base/canvas-pool'
import type { Rect } from '@/base/geometry'
import { isGroupController } from '@/document/core/item-rules'
import type { ControllerItem, GroupStyle, ItemTransform, TimelineItem } from '@/document/records'
import { outputScale } from '@/document/values/output-scale'
import type { RenderContext } from '../records'
import { fillPathWithImageCover } from '../shapes/gradient-fill'
import { applyLayerTransform, boxOnCanvas } from './layer-placement'
import { resolveRenderTransform } from './layer-values'

/** Its layers are drawn inside it, and then it fades and blends as one picture. */
export function drawsAsOne(item: TimelineItem): boolean {
  return isGroupController(item) && item.groupStyle?.compositeAsOne === true
}

/** The group's own box: a fill or a picture, and a border that lies inside. */
export function drawGroupBox(
  context: Canvas2D,
  { groupStyle = {} }: ControllerItem,
  transform: ItemTransform,
  canvas: CanvasSettings,
  picture?: CanvasImageSource,
): void {
  const box = boxOnCanvas(transform, canvas)
  // Written as a negated test so that NaN sizes are turned away too.
  if (!(box.width > 0 && box.height > 0)) return
  const { fillColor, strokeColor } = groupStyle
  if (picture) {
    context.save()
    context.translate(box.x, box.y)
    // The context has already moved to the box's corner, so the path starts at 0, 0; adding x and
    // y again would shift it twice.
    const path = roundedBox({ ...box, x: 0, y: 0 }, groupStyle, canvas, 0)
    fillPathWithImageCover(context, path, 'nonzero', picture, box)
    context.restore()
  } else if (fillColor) {
    context.fillStyle = fillColor
    context.fill(roundedBox(box, groupStyle, canvas, 0))
  }
  const border = borderWidth(groupStyle, canvas)
  if (!strokeColor || border === 0) return
  context.strokeStyle = strokeColor
  context.lineWidth = border
  // A canvas stroke lies half on each side of its path. With a border of 8 the path moves in by 4,
  // and the stroke covers 0 to 8 from the edge.
  context.stroke(roundedBox(box, groupStyle, canvas, border / 2))
}

/** The groups around an item that cut off what lies outside their box, outermost first. */
export function clippingGroupsOf(
  item: TimelineItem,
  { getExpressionItem }: CanvasSettings,
): ControllerItem[] {
  const groups: ControllerItem[] = []
  // Starts with the item's own id, so parents that form a loop end the walk.
  const met = new Set([item.id])
  let parent = getExpressionItem?.(item.transformParent?.parentItemId ?? '')
  while (parent && !met.has(parent.id)) {
    met.add(parent.id)
    if (parent.type === 'controller' && isGroupController(parent) && parent.groupStyle?.clipContent) {
      // The walk goes from the inside out, so each find is put in front.
      groups.unshift(parent)
    }
    parent = getExpressionItem?.(parent.transformParent?.parentItemId ?? '')
  }
  return groups
}

/** Leaves the context's matrix as it was, and the clips to the caller's `restore`. */
export function clipToGroupBoxes(
  context: Canvas2D,
  groups: readonly ControllerItem[],
  frame: number,
  { canvasSettings: canvas, getCurrentKeyframes }: RenderContext,
): void {
  for (const group of groups) {
    const transform = resolveRenderTransform(group, getCurrentKeyframes(group.id), frame, canvas)
    const { groupStyle = {} } = group
    const inset = groupStyle.strokeColor ? borderWidth(groupStyle, canvas) : 0
    // Every group is placed from the caller's matrix, not from that of the group before it.
    // Setting the matrix back leaves the clip in place, and successive clips intersect.
    const matrix = context.getTransform()
    applyLayerTransform(context, group, transform, canvas)
    context.clip(roundedBox(boxOnCanvas(transform, canvas), groupStyle, canvas, inset))
    context.setTransform(matrix)
  }
}

/**
 * Radii shrink with the inset to keep the curves parallel: 20 at scale 1 with an inset of 4
 * becomes 16. They stop at 0, as `roundRect` throws on negative radii.
 */
function roundedBox(
  { x, y, width, height }: Rect,
  { cornerRadii = [0, 0, 0, 0] }: GroupStyle,
  canvas: CanvasSettings,
  inset: number,
): Path2D {
  const { uniform } = outputScale(canvas)
  const path = new Path2D()
  path.roundRect(
    x + inset,
    y + inset,
    Math.max(0, width - 2 * inset),
    Math.max(0, height - 2 * inset),
    cornerRadii.map((radius) => Math.max(0, radius * uniform - inset)),
  )
  return path
}

function borderWidth({ strokeWidth = 0 }: GroupStyle, canvas: CanvasSettings): number {
  return Math.max(0, strokeWidth * outputScale(canvas).uniform)
}
