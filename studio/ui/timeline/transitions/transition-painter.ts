/*
 * Draws each transition of a track as a translucent box with a border and an icon, straight onto a
 * canvas. The clips come from the items store and pass through previewedClip before
 * transitionBoxGeometry places the box between them. Boxes are laid out in pixels of the track's
 * content and nothing here subtracts visibleStartPx, so the context must come already shifted to
 * its window.
 */
import { ItemsStore } from '@/document/core/items-store'
import type { Transition } from '@/document/records'
import { previewedClip } from '../clips/previewed-clip'
import type { CanvasWindow } from '../media-visuals/windowed-canvas'
import { transitionBoxGeometry } from './transition-geometry'

/** As in the style sheet of the boxes; px. */
const INSET = { top: 20, bottom: 5 }
const FILL = 'rgb(255 255 255 / 24%)'
const BORDER = 'rgb(255 255 255 / 55%)'
const ICON = { size: 12, from: 16 }

/** Looks like the boxes, on the canvas of a crowded row. */
export function paintTransitions(
  context: CanvasRenderingContext2D,
  { pixelsPerSecond, visibleStartPx, visibleEndPx, height }: CanvasWindow,
  transitions: readonly Transition[],
  fps: number,
): void {
  const { itemById } = ItemsStore.getState()
  const boxHeight = height - INSET.top - INSET.bottom
  context.globalAlpha = 1
  context.lineWidth = 1
  for (const { leftClipId, rightClipId, durationInFrames, alignment } of transitions) {
    const [left, right] = [itemById.get(leftClipId), itemById.get(rightClipId)]
    // A transition whose clip is not in the store has no place and is left out.
    if (!left || !right) continue
    const clips = { leftClip: previewedClip(left), rightClip: previewedClip(right) }
    const place = { ...clips, previewDuration: durationInFrames, alignment, fps }
    const { left: x, width } = transitionBoxGeometry(place, pixelsPerSecond)
    if (x + width <= visibleStartPx || x >= visibleEndPx) continue
    context.fillStyle = FILL
    context.fillRect(x, INSET.top, width, boxHeight)
    context.strokeStyle = BORDER
    // The half pixel puts the 1 px line inside the fill: a box 10 wide is stroked from 0.5 to 9.5.
    // Boxes of 2 px or less would be all border.
    if (width > 2) context.strokeRect(x + 0.5, INSET.top + 0.5, width - 1, boxHeight - 1)
    if (width >= ICON.from) paintIcon(context, x + width / 2, INSET.top + boxHeight / 2)
  }
}

/** Two circles that overlap. */
function paintIcon(context: CanvasRenderingContext2D, x: number, y: number): void {
  // The circles are laid out on a grid of 24 units, here half a pixel each: radius 3.5, centres
  // 1.5 px to either side of the middle.
  const unit = ICON.size / 24
  context.strokeStyle = 'white'
  for (const offset of [-3 * unit, 3 * unit]) {
    context.beginPath()
    context.arc(x + offset, y + offset, 7 * unit, 0, 2 * Math.PI)
    context.stroke()
  }
}
