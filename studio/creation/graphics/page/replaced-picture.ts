/*
 * Puts a picture in an element's place for one frame. The picture is drawn on a canvas as large as
 * the element's content box, fitted as the element's style asks, and the canvas sits in a box that
 * copies the element's place, clipping and effects. That box goes in right after the element,
 * through the same `FrameUndo` that hides the element.
 */
import type { Size } from '@/base/geometry'
import type { FrameUndo } from './frame-undo'

interface PlacedPicture extends Size {
  x: number
  y: number
}

/** Lays a canvas with the picture over the element, which is hidden until the frame is undone. */
export function drawReplacedPicture(
  element: HTMLElement,
  picture: CanvasImageSource,
  size: Size,
  undo: FrameUndo,
): void {
  const style = getComputedStyle(element)
  const content = contentBox(element, style)
  const canvas = document.createElement('canvas')
  // At least one pixel each way, so that an element without a content area still gets a canvas
  // that can be drawn on.
  canvas.width = Math.max(1, Math.round(content.width))
  canvas.height = Math.max(1, Math.round(content.height))
  const context = canvas.getContext('2d')
  if (!context) throw new Error('The capture cannot draw this picture.')
  context.imageSmoothingEnabled = !['pixelated', 'crisp-edges'].includes(style.imageRendering)
  const { x, y, width, height } = placeObjectFit(size, canvas, style)
  context.drawImage(picture, x, y, width, height)

  const box = document.createElement('div')
  // `all: initial` has to come first, as it resets whatever stands before it. The hidden overflow
  // cuts the canvas to the rounded corners.
  box.style.cssText = `all: initial; position: absolute; overflow: hidden; pointer-events: none;
    left: ${element.offsetLeft}px; top: ${element.offsetTop}px;
    width: ${element.offsetWidth}px; height: ${element.offsetHeight}px;
    border-radius: ${style.borderRadius}; opacity: ${style.opacity}; filter: ${style.filter};
    mix-blend-mode: ${style.mixBlendMode}; clip-path: ${style.clipPath}; z-index: ${style.zIndex};
    transform: ${style.transform}; translate: ${style.translate}; rotate: ${style.rotate}; scale: ${style.scale};
    transform-origin: ${style.transformOrigin}; visibility: ${style.visibility};`
  canvas.style.cssText = `all: initial; visibility: inherit; display: block; position: absolute;
    left: ${content.x}px; top: ${content.y}px; width: ${content.width}px; height: ${content.height}px;
    translate: 0px;`
  box.append(canvas)
  undo.insert(box, (inserted) => element.after(inserted))
  // Hidden only after the box has copied `visibility`: a computed style is live, so hiding the
  // element earlier would hide the box as well.
  undo.setStyle(element, { visibility: 'hidden' })
}

/** Where a picture lies in its box, as `object-fit` and `object-position` say. */
function placeObjectFit(
  picture: Size,
  box: Size,
  { objectFit, objectPosition }: Pick<CSSStyleDeclaration, 'objectFit' | 'objectPosition'>,
): PlacedPicture {
  // A 400 by 200 picture in a 100 by 100 box gives 0.25 and 0.5: `contain` takes 0.25 and draws
  // 100 by 50, `cover` takes 0.5 and draws 200 by 100. `fill` isn't in the table, so its scale is
  // undefined and the picture stretches to the box.
  const scales = [box.width / picture.width, box.height / picture.height] as const
  const contain = Math.min(...scales)
  const scale = { cover: Math.max(...scales), contain, none: 1, 'scale-down': Math.min(1, contain) }[
    objectFit
  ]
  const width = scale === undefined ? box.width : picture.width * scale
  const height = scale === undefined ? box.height : picture.height * scale
  const [across = '50%', down = '50%'] = objectPosition.split(' ').filter(Boolean)
  return { x: offsetIn(across, box.width - width), y: offsetIn(down, box.height - height), width, height }
}

/**
 * Free space is negative when the picture is larger than its box: -100 at `50%` gives -50, which
 * crops both sides alike. A position that doesn't start with a number centres the picture.
 */
function offsetIn(position: string, free: number): number {
  const value = Number.parseFloat(position)
  if (Number.isNaN(value)) return free / 2
  return position.endsWith('%') ? (free * value) / 100 : value
}

/**
 * Measured from the outer edge of the border: a width of 200 with borders of 2 and padding of 10
 * leaves 176, starting at 12.
 */
function contentBox(element: HTMLElement, style: CSSStyleDeclaration): PlacedPicture {
  const edge = (side: string) =>
    Number.parseFloat(style.getPropertyValue(`border-${side}-width`)) +
    Number.parseFloat(style.getPropertyValue(`padding-${side}`))
  const [left, right, top, bottom] = [edge('left'), edge('right'), edge('top'), edge('bottom')]
  return {
    x: left,
    y: top,
    width: Math.max(0, element.offsetWidth - left - right),
    height: Math.max(0, element.offsetHeight - top - bottom),
  }
}
