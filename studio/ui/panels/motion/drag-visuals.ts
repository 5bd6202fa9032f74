import { dataOf } from '@/base/known-elements'
import type { TimelineItem } from '@/document/records'
import type { FrameScale } from '@/ui/timeline/keyframes/frame-scale'
import type { MotionDragBounds, MotionDragEntry } from './key-bounds'
import { referenceKey, storageKey } from './motion-keys'

interface KeyframeVisual {
  element: HTMLElement
  storageKey: string
  initialAbsoluteFrame: number
  inlineTransform: string
  inlineWillChange: string
}

interface ConnectorVisual {
  element: HTMLElement
  fromReferenceKey: string
  toReferenceKey: string
  initialLeft: number
  initialRight: number
  inlineLeft: string
  inlineWidth: string
  inlineWillChange: string
}

interface RangeVisual {
  element: HTMLElement
  label: HTMLElement | null
  handles: readonly HTMLElement[]
  inlineLeft: string
  inlineWidth: string
  inlineWillChange: string
  labelText: string
  /** Of each handle; null where it has none. */
  handleValues: readonly Record<(typeof SLIDER_ATTRIBUTES)[number], string | null>[]
}

/** What is written to while keys are dragged: no row draws again. */
interface KeyframeDragVisuals {
  keyframeVisuals: readonly KeyframeVisual[]
  connectorVisuals: readonly ConnectorVisual[]
  rangeVisual: RangeVisual | null
}

export interface DragRange {
  startFrame: number
  endFrame: number
  keyframeCount: number
  itemCount: number
}

const SLIDER_ATTRIBUTES = ['aria-valuemin', 'aria-valuemax', 'aria-valuenow'] as const

type ItemById = Pick<ReadonlyMap<string, TimelineItem>, 'get'>

export function captureDragVisuals(
  panel: HTMLElement | null,
  bounds: MotionDragBounds,
  itemById: ItemById,
): KeyframeDragVisuals {
  const visuals = {
    keyframeVisuals: panel ? captureKeyframeVisuals(panel, bounds, itemById) : [],
    connectorVisuals: panel ? captureConnectorVisuals(panel, bounds) : [],
    rangeVisual: captureRetimeRangeVisual(panel?.querySelector<HTMLElement>('[data-motion-selection-range]')),
  }
  for (const element of elementsOf(visuals)) element.style.willChange = 'transform, left, width'
  return visuals
}

function captureKeyframeVisuals(
  panel: HTMLElement,
  { entries }: MotionDragBounds,
  itemById: ItemById,
): KeyframeVisual[] {
  const elements = new Map<string, HTMLElement>()
  for (const element of panel.querySelectorAll<HTMLElement>(
    '[data-motion-item-id][data-motion-keyframe-id]',
  )) {
    elements.set(referenceKey(dataOf(element, 'motionItemId'), dataOf(element, 'motionKeyframeId')), element)
  }
  return entries.flatMap(({ ref, storage, initialFrame }) => {
    const item = itemById.get(ref.itemId)
    const element = elements.get(referenceKey(ref.itemId, ref.keyframeId))
    if (!item || !element) return []
    return {
      element,
      storageKey: storageKey(ref.itemId, storage),
      initialAbsoluteFrame: item.from + initialFrame,
      inlineTransform: element.style.transform,
      inlineWillChange: element.style.willChange,
    }
  })
}

function captureConnectorVisuals(panel: HTMLElement, { entries }: MotionDragBounds): ConnectorVisual[] {
  const selected = new Set(entries.map(({ ref }) => referenceKey(ref.itemId, ref.keyframeId)))
  const connectors = panel.querySelectorAll<HTMLElement>('[data-motion-connector-from-keyframe-id]')
  return [...connectors].flatMap((element) => {
    const itemId = dataOf(element, 'motionItemId')
    const fromReferenceKey = referenceKey(itemId, dataOf(element, 'motionConnectorFromKeyframeId'))
    const toReferenceKey = referenceKey(itemId, dataOf(element, 'motionConnectorToKeyframeId'))
    if (!selected.has(fromReferenceKey) && !selected.has(toReferenceKey)) return []
    const { left: inlineLeft, width: inlineWidth, willChange: inlineWillChange } = element.style
    const initialLeft = Number.parseFloat(inlineLeft)
    const initialRight = initialLeft + Number.parseFloat(inlineWidth)
    if (!Number.isFinite(initialRight)) return []
    const place = { initialLeft, initialRight, inlineLeft, inlineWidth, inlineWillChange }
    return { element, fromReferenceKey, toReferenceKey, ...place }
  })
}

function captureRetimeRangeVisual(element: HTMLElement | null | undefined): RangeVisual | null {
  if (!element) return null
  const label = element.querySelector<HTMLElement>('[data-motion-selection-retime-label]')
  const handles = [...element.querySelectorAll<HTMLElement>('[data-motion-selection-retime-edge]')]
  const { left: inlineLeft, width: inlineWidth, willChange: inlineWillChange } = element.style
  return {
    element,
    label,
    handles,
    inlineLeft,
    inlineWidth,
    inlineWillChange,
    labelText: label?.textContent ?? '',
    handleValues: handles.map((handle) => ({
      'aria-valuemin': handle.getAttribute('aria-valuemin'),
      'aria-valuemax': handle.getAttribute('aria-valuemax'),
      'aria-valuenow': handle.getAttribute('aria-valuenow'),
    })),
  }
}

/** Where the keys come to stand on the timeline; null when none of their layers is left. */
export function previewDragRange(
  entries: readonly Pick<MotionDragEntry, 'ref' | 'storage' | 'initialFrame'>[],
  itemById: ItemById,
  /** New frames by storage key. */
  proposed: ReadonlyMap<string, number>,
): { absoluteFrameByStorageKey: Map<string, number>; range: DragRange } | null {
  const absoluteFrameByStorageKey = new Map<string, number>()
  const itemIds = new Set<string>()
  for (const { ref, storage, initialFrame } of entries) {
    const item = itemById.get(ref.itemId)
    if (!item) continue
    const key = storageKey(item.id, storage)
    absoluteFrameByStorageKey.set(key, item.from + (proposed.get(key) ?? initialFrame))
    itemIds.add(item.id)
  }
  if (itemIds.size === 0) return null
  const frames = [...absoluteFrameByStorageKey.values()]
  const range = {
    startFrame: Math.min(...frames),
    endFrame: Math.max(...frames),
    keyframeCount: entries.length,
    itemCount: itemIds.size,
  }
  return { absoluteFrameByStorageKey, range }
}

/** Shows the keys at these frames. */
export function moveDragVisuals(
  { keyframeVisuals, connectorVisuals, rangeVisual }: KeyframeDragVisuals,
  { absoluteFrameByStorageKey, range }: NonNullable<ReturnType<typeof previewDragRange>>,
  { pixelsPerFrame, frameToX }: FrameScale,
  rangeText: (range: DragRange) => string,
): void {
  const shifts = new Map<string, number>()
  for (const { element, storageKey, initialAbsoluteFrame } of keyframeVisuals) {
    const frame = absoluteFrameByStorageKey.get(storageKey) ?? initialAbsoluteFrame
    const shift = (frame - initialAbsoluteFrame) * pixelsPerFrame()
    element.style.transform = `translateX(${shift}px)`
    shifts.set(referenceKey(dataOf(element, 'motionItemId'), dataOf(element, 'motionKeyframeId')), shift)
  }
  for (const connector of connectorVisuals) {
    const left = connector.initialLeft + (shifts.get(connector.fromReferenceKey) ?? 0)
    const right = connector.initialRight + (shifts.get(connector.toReferenceKey) ?? 0)
    connector.element.style.left = `${left}px`
    connector.element.style.width = `${Math.max(0, right - left)}px`
  }
  if (!rangeVisual) return
  const { element, label, handles } = rangeVisual
  const left = frameToX(range.startFrame)
  element.style.left = `${left}px`
  element.style.width = `${frameToX(range.endFrame) - left}px`
  if (label) label.textContent = rangeText(range)
  for (const handle of handles) {
    const isStart = handle.dataset.motionSelectionRetimeEdge === 'start'
    handle.setAttribute('aria-valuenow', String(isStart ? range.startFrame : range.endFrame))
  }
}

/** After a commit the rows draw the new places themselves; a drag that was broken off leaves the old ones. */
export function restoreDragVisuals(
  { keyframeVisuals, connectorVisuals, rangeVisual }: KeyframeDragVisuals,
  restoresGeometry: boolean,
): void {
  for (const { element, inlineTransform, inlineWillChange } of keyframeVisuals) {
    Object.assign(element.style, { transform: inlineTransform, willChange: inlineWillChange })
  }
  for (const { element, inlineLeft: left, inlineWidth: width, inlineWillChange } of connectorVisuals) {
    Object.assign(element.style, { willChange: inlineWillChange }, restoresGeometry && { left, width })
  }
  if (!rangeVisual) return
  const { element, label, handles, handleValues } = rangeVisual
  element.style.willChange = rangeVisual.inlineWillChange
  if (!restoresGeometry) return
  element.style.left = rangeVisual.inlineLeft
  element.style.width = rangeVisual.inlineWidth
  if (label) label.textContent = rangeVisual.labelText
  for (const [at, handle] of handles.entries()) {
    for (const name of SLIDER_ATTRIBUTES) {
      const value = handleValues[at]![name]
      if (value === null) handle.removeAttribute(name)
      else handle.setAttribute(name, value)
    }
  }
}

function elementsOf({ keyframeVisuals, connectorVisuals, rangeVisual }: KeyframeDragVisuals): HTMLElement[] {
  const visuals = [...keyframeVisuals, ...connectorVisuals, ...(rangeVisual ? [rangeVisual] : [])]
  return visuals.map(({ element }) => element)
}
