/*
 * Stands in for backdrop filters during one frame, with real elements that a canvas can draw. For
 * each filtered element, from the lowest up, everything painted above it is hidden and the root is
 * drawn through the capture into a canvas that uses the element's own coordinates. That canvas
 * then goes into the element with the filter as its ordinary style, beneath a copy of the
 * element's background and borders. Hidden elements come back right after each pass, while the
 * inserted layers stay until the caller runs its undo.
 */
import { mapTuple } from '@/base/map-tuple'
import type { ElementCapture } from './element-capture'
import { FrameUndo } from './frame-undo'
import { comparePaths, type PaintPath, paintOrder } from './paint-order'

/**
 * The smallest 32-bit integer, so that even content with a negative z-index lies above the layers.
 */
const LOWEST = '-2147483648'
/** What the box has drawn behind its content, which must lie above the filtered picture. */
const DECORATION = [
  'background',
  'border-image',
  ...['top', 'right', 'bottom', 'left'].flatMap((side) => [
    `border-${side}-width`,
    `border-${side}-style`,
    `border-${side}-color`,
  ]),
  ...['top-left', 'top-right', 'bottom-right', 'bottom-left'].map((corner) => `border-${corner}-radius`),
]
const BLUR = /(?:blur|drop-shadow)\(([^)]*)\)/g

/**
 * Drawn into a canvas, elements lose their backdrop filters. Each gets a filtered copy of what lies beneath it, the
 * lowest first, so that a later one sees the earlier ones.
 */
export async function emulateBackdropFilters(
  root: HTMLElement,
  capture: ElementCapture,
  background: string | undefined,
  undo: FrameUndo,
): Promise<void> {
  const paths = paintOrder(root)
  const filtered = [...paths]
    .filter(([element]) => element instanceof HTMLElement && hasBackdrop(element))
    .sort(([, one], [, other]) => comparePaths(one, other))
  // One after another, never in parallel: each pass has to draw the layers that the rounds before
  // it put in.
  for (const [element] of filtered) {
    await placeBackdrop(element as HTMLElement, { root, capture, background, paths, undo })
  }
}

interface Scene {
  root: HTMLElement
  capture: ElementCapture
  background?: string
  paths: ReadonlyMap<Element, PaintPath>
  undo: FrameUndo
}

async function placeBackdrop(element: HTMLElement, scene: Scene): Promise<void> {
  const { capture, background, undo } = scene
  const { offsetWidth: width, offsetHeight: height } = element
  // An empty box shows nothing, and measureBox would divide by its zero width or height.
  if (width === 0 || height === 0) return
  const style = getComputedStyle(element)
  const { backdropFilter } = style
  const margin = filterReach(backdropFilter) + 2
  const toElement = measureBox(element, style, scene.root).inverse()
  const beneath = document.createElement('canvas')
  // A strip of `margin` px on each side gives the filter real neighbours at the edges. With
  // `blur(10px)` the margin is 30 + 2 = 32, so a box of 200 by 100 gets a canvas of 264 by 164.
  beneath.width = Math.ceil(width) + 2 * margin
  beneath.height = Math.ceil(height) + 2 * margin
  const context = beneath.getContext('2d')
  if (!context) throw new Error('The capture cannot filter this backdrop.')

  // A list of its own, because these elements must be visible again before the next round and the
  // final picture, even if the pass fails.
  const hidden = new FrameUndo()
  hidePaintedAbove(element, scene.paths, hidden)
  try {
    await capture.pass((page, drawRoot) => {
      if (background) {
        page.fillStyle = background
        page.fillRect(0, 0, page.canvas.width, page.canvas.height)
      }
      drawRoot()
      // Undoes the element's placement in the root, so its upper left corner lands at (margin,
      // margin) however it is turned.
      context.setTransform(new DOMMatrix().translate(margin, margin).multiply(toElement))
      context.drawImage(page.canvas, 0, 0)
    })
  } finally {
    hidden.run()
  }

  const decoration = borderOverlay(style, width, height)
  // Must come before the setStyle below: a computed style is live and would by then report no
  // background and transparent borders.
  for (const name of DECORATION) decoration.style.setProperty(name, style.getPropertyValue(name))
  decoration.style.boxShadow = insetShadows(style.boxShadow)
  const picture = borderOverlay(style, width, height)
  // Cuts the margin off again, along the rounded corners.
  picture.style.overflow = 'hidden'
  picture.style.borderRadius = style.borderRadius
  beneath.style.cssText = `all: initial; position: absolute; left: ${-margin}px; top: ${-margin}px; translate: 0px;
    filter: ${backdropFilter};`
  picture.append(beneath)
  // Both layers have the same z-index, so the order of insertion decides: the decoration, put in
  // second, covers the filtered picture.
  undo.insert(picture, (layer) => element.append(layer))
  undo.insert(decoration, (layer) => element.append(layer))
  undo.setStyle(element, {
    'backdrop-filter': 'none',
    // Keeps the element a stacking context, below whose content the layers lie.
    'will-change': 'backdrop-filter',
    background: 'none',
    'border-color': 'transparent',
    'border-image': 'none',
  })
}

function hasBackdrop(element: HTMLElement): boolean {
  const { backdropFilter } = getComputedStyle(element)
  return !['', 'none'].includes(backdropFilter) && element.checkVisibility({ visibilityProperty: true })
}

/** Over the border box of an element, below its content. */
function borderOverlay(style: CSSStyleDeclaration, width: number, height: number): HTMLElement {
  const overlay = document.createElement('quobrix-layer')
  // Absolute offsets count from the inside of the border, so a border of 4px needs -4px to reach
  // the outer edge.
  overlay.style.cssText = `all: initial; display: block; position: absolute; box-sizing: border-box;
    pointer-events: none; z-index: ${LOWEST}; width: ${width}px; height: ${height}px;
    left: -${style.borderLeftWidth}; top: -${style.borderTopWidth};`
  return overlay
}

/** From the border box to the root, however the element and all around it are turned. */
function measureBox(element: HTMLElement, style: CSSStyleDeclaration, root: Element): DOMMatrix {
  const [left, top] = mapTuple([style.borderLeftWidth, style.borderTopWidth], Number.parseFloat)
  const origin = root.getBoundingClientRect()
  // The bounding rectangle of a turned element is only the upright box around it. An empty probe
  // put at three corners gives their true places, which fix the whole matrix: for a box 200 wide
  // turned by 90 degrees, right minus corner is (0, 200), and so the x axis is (0, 1).
  const probe = document.createElement('quobrix-layer')
  element.append(probe)
  const place = (x: number, y: number) => {
    probe.style.cssText = `all: initial; position: absolute; width: 0; height: 0; left: ${x - left}px; top: ${y - top}px;`
    const spot = probe.getBoundingClientRect()
    return { x: spot.x - origin.x, y: spot.y - origin.y }
  }
  const { offsetWidth: width, offsetHeight: height } = element
  const [corner, right, bottom] = [place(0, 0), place(width, 0), place(0, height)]
  probe.remove()
  return new DOMMatrix([
    (right.x - corner.x) / width,
    (right.y - corner.y) / width,
    (bottom.x - corner.x) / height,
    (bottom.y - corner.y) / height,
    corner.x,
    corner.y,
  ])
}

/** The element itself goes too, with all in it. */
function hidePaintedAbove(
  element: HTMLElement,
  paths: ReadonlyMap<Element, PaintPath>,
  undo: FrameUndo,
): void {
  const own = paths.get(element)!
  const above = new Set<Element>()
  for (const [other, path] of paths) {
    // Ancestors must stay, as they belong to what lies beneath; descendants vanish with the
    // element's own opacity.
    if (!other.contains(element) && !element.contains(other) && comparePaths(path, own) > 0) above.add(other)
  }
  // All styles are read before one is changed. Visibility is inherited, so a parent hidden midway
  // would make its children read as hidden and skip the case below.
  const changes = [...paths.keys()].flatMap((other) => {
    const isVisible = getComputedStyle(other).visibility === 'visible'
    if (!isVisible || !('style' in other)) return []
    if (above.has(other)) return [{ other, visibility: 'hidden' }]
    // A child painted lower than the element would vanish with its hidden parent, so it is shown
    // again explicitly.
    return other.parentElement && above.has(other.parentElement) ? [{ other, visibility: 'visible' }] : []
  })
  for (const { other, visibility } of changes) undo.setStyle(other as HTMLElement, { visibility })
  // Opacity, unlike visibility, can't be overruled by a descendant.
  undo.setStyle(element, { opacity: '0' })
}

/** px by which a filter reads past its picture. */
function filterReach(filter: string): number {
  const lengths = [...filter.matchAll(BLUR)].map(([, values = '']) =>
    Math.max(0, ...[...values.matchAll(/(-?[\d.]+)px/g)].map(([, value]) => Math.abs(Number(value)))),
  )
  // A blur fades to next to nothing at three times its length, and the reaches of chained filters
  // add up. Without a length the result is 0.
  return Math.ceil(3 * lengths.reduce((sum, length) => sum + length, 0))
}

function insetShadows(shadows: string): string {
  // Splits only at commas outside brackets, so the commas within `rgb(0, 0, 0)` don't tear a
  // shadow apart.
  const inset = shadows.split(/,(?![^(]*\))/).filter((shadow) => /\binset\b/.test(shadow))
  return inset.length > 0 ? inset.join(', ') : 'none'
}
