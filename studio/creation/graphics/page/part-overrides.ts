/*
 * Changes the named parts of a scene for one frame and reports a box for each part, changed or
 * not. Text and colours go first, because they can alter the layout that is then measured; moves,
 * turns and scaling follow the measuring and so don't show in the boxes. The changes go through
 * the caller's `FrameUndo`.
 */
import type { GraphicPartOverride, GraphicPartOverrides } from '@quobrix/agent-core/graphics/parts'
import type { PartBox } from '@/render/records'
import type { FrameUndo } from './frame-undo'
import { partElements } from './part-elements'

type StyledElement = HTMLElement | SVGElement

/** Changes the parts for one frame; the boxes are those that the scene itself gives them. */
export function applyPartOverrides(
  root: Element,
  overrides: Readonly<GraphicPartOverrides>,
  undo: FrameUndo,
): PartBox[] {
  const parts = partElements(root)
  // An override whose name matches no part is dropped without an error.
  const changed = Object.entries(overrides).flatMap(([id, override]) => {
    const element = parts.get(id)
    return element && 'style' in element ? [{ element: element as StyledElement, override }] : []
  })
  for (const { element, override } of changed) applyLook(element, override, undo)
  const origin = root.getBoundingClientRect()
  const boxes = Array.from(parts, ([id, element]) => {
    const { x, y, width, height } = element.getBoundingClientRect()
    // Only an element without child elements reports its text, so a group doesn't repeat the words
    // of its parts.
    const text = element.childElementCount === 0 ? element.textContent.trim() : ''
    const { color, fill, backgroundColor: background } = getComputedStyle(element)
    const look = { color: element instanceof SVGElement ? fill : color, background }
    return { id, x: x - origin.x, y: y - origin.y, width, height, ...(text && { text }), ...look }
  })
  for (const { element, override } of changed) applyPartTransform(element, override, undo)
  return boxes
}

function applyLook(
  element: StyledElement,
  { text, opacity, hidden, color, background }: GraphicPartOverride,
  undo: FrameUndo,
): void {
  if (text !== undefined) {
    // Keeps the nodes themselves and not their markup, so that undoing puts back the very same
    // child elements, with their listeners.
    const words = [...element.childNodes]
    undo.add(() => element.replaceChildren(...words))
    element.replaceChildren(text)
  }
  const own = getComputedStyle(element)
  // Opacity multiplies the element's own: 0.8 with an override of 0.5 gives 0.4. SVG elements take
  // their colour from `fill`.
  undo.setStyle(element, {
    ...(opacity !== undefined && { opacity: String(Number(own.opacity) * opacity) }),
    ...(hidden && { visibility: 'hidden' }),
    ...(color !== undefined && { [element instanceof SVGElement ? 'fill' : 'color']: color }),
    ...(background !== undefined && { background }),
  })
}

/** Moves, turns and scales a part about its visual centre, on top of the scene's own transform. */
function applyPartTransform(
  element: StyledElement,
  { x = 0, y = 0, scale = 1, rotation = 0 }: GraphicPartOverride,
  undo: FrameUndo,
): void {
  if (x === 0 && y === 0 && scale === 1 && rotation === 0) return
  const style = getComputedStyle(element)
  const own = ownMatrix(element, style)
  const [originX = 0, originY = 0] = style.transformOrigin.split(' ').map(Number.parseFloat)
  const { width, height } = boxSize(element)
  // The centre is measured from the transform origin, about which CSS turns and scales. For a 100
  // by 40 box with its origin at the top left and no transform, it is (50, 20); a scale of 2 would
  // carry it to (100, 40), so the translation below takes back 50 and 20, and the part grows in
  // place.
  const centre = own.transformPoint({ x: width / 2 - originX, y: height / 2 - originY })
  const moved = new DOMMatrix().rotate(rotation).scale(scale).transformPoint(centre)
  // CSS applies `translate`, `rotate` and `scale` outside `transform`, so the scene's whole matrix
  // moves into `transform` and the override takes the outer three.
  undo.setStyle(element, {
    transform: own.toString(),
    translate: `${x + centre.x - moved.x}px ${y + centre.y - moved.y}px`,
    rotate: `${rotation}deg`,
    scale: String(scale),
  })
}

/** With the properties that the override takes. */
function ownMatrix(
  element: Element,
  { transform, translate, rotate, scale }: CSSStyleDeclaration,
): DOMMatrix {
  // Multiplied in the order CSS uses: translate, rotate, scale, then `transform`. Another order
  // would shift the part.
  const matrix = new DOMMatrix()
  if (translate !== 'none') {
    const { width, height } = boxSize(element)
    // Percentages refer to the element's own size: `50%` across a width of 200 is 100.
    const [x = 0, y = 0] = translate
      .split(' ')
      .map((part, axis) =>
        part.endsWith('%')
          ? (Number.parseFloat(part) / 100) * (axis === 0 ? width : height)
          : Number.parseFloat(part),
      )
    matrix.translateSelf(x, y)
  }
  if (/^-?[\d.]+deg$/.test(rotate)) matrix.rotateSelf(Number.parseFloat(rotate))
  if (scale !== 'none') {
    // A single value counts for both axes.
    const [x = 1, y = x] = scale.split(' ').map(Number.parseFloat)
    matrix.scaleSelf(x, y)
  }
  return transform === 'none' ? matrix : matrix.multiply(new DOMMatrix(transform))
}

/**
 * `offsetWidth` and `getBBox` leave the element's own transform out, which the callers account for
 * separately.
 */
function boxSize(element: Element): { width: number; height: number } {
  if (element instanceof HTMLElement) return { width: element.offsetWidth, height: element.offsetHeight }
  if (element instanceof SVGGraphicsElement) return element.getBBox()
  return element.getBoundingClientRect()
}
