/*
 * Moves keys, connectors and the selection range on screen during a drag by writing to their
 * elements directly. captureDragVisuals runs first and remembers the inline styles as they stand;
 * for each step previewDragRange turns proposed frames into timeline frames and moveDragVisuals
 * draws them. restoreDragVisuals ends the drag from the same captured record, so that record must
 * be kept until then.
 */
import { dataOf } from '@/base/known-elements'
import type { TimelineItem } from '@/document/records'
import type { FrameScale } from '@/ui/timeline/keyframes/frame-scale'
import type { MotionDragBounds, MotionDragEntry } from './key-bounds'
import { referenceKey, referenceKeyOf, storageKey } from './motion-keys'

/**
 * A dragged key as the visuals need it: the storage key finds its new frame, and the initial
 * frame, counted on the timeline, is what its shift is measured from.
 */
interface MovedKey {
  storageKey: string
  initialAbsoluteFrame: number
}

interface KeyframeVisual {
  element: HTMLElement
  key: MovedKey
  /**
   * Inline values, not computed ones: an empty string means that none was set, and writing it back
   * removes the property again.
   */
  inlineTransform: string
  inlineWillChange: string
}

interface ConnectorVisual {
  element: HTMLElement
  /** Those of its two keys that move. */
  from: MovedKey | undefined
  to: MovedKey | undefined
  /**
   * Pixels at the start of the drag. Each step measures from these, so shifts never add up from
   * one step to the next.
   */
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
  /**
   * Text at capture, put back when the drag is broken off.
   */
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

/**
 * The span of the dragged keys in frames of the timeline; both ends are frames on which a key
 * stands.
 */
export interface DragRange {
  startFrame: number
  endFrame: number
  keyframeCount: number
  itemCount: number
}

/**
 * Both the type of the captured handle values and the loop that restores them draw on this list.
 */
const SLIDER_ATTRIBUTES = ['aria-valuemin', 'aria-valuemax', 'aria-valuenow'] as const

type ItemById = Pick<ReadonlyMap<string, TimelineItem>, 'get'>

/**
 * Without a panel the record comes out empty, and moving or restoring it does nothing.
 */
export function captureDragVisuals(
  panel: HTMLElement | null,
  bounds: MotionDragBounds,
  itemById: ItemById,
): KeyframeDragVisuals {
  const moved = movedKeysOf(bounds, itemById)
  const visuals = {
    keyframeVisuals: panel ? captureKeyframeVisuals(panel, moved) : [],
    connectorVisuals: panel ? captureConnectorVisuals(panel, moved) : [],
    rangeVisual: captureRetimeRangeVisual(panel?.querySelector<HTMLElement>('[data-motion-selection-range]')),
  }
  // Set only after the capture; any earlier, and the remembered will-change would be this one and
  // would outlast the drag.
  for (const element of elementsOf(visuals)) element.style.willChange = 'transform, left, width'
  return visuals
}

/** By reference key. */
function movedKeysOf({ entries }: MotionDragBounds, itemById: ItemById): ReadonlyMap<string, MovedKey> {
  // Elements carry reference ids while new frames come by storage key; this map leads from the one
  // to the other. Keys of a layer that is gone drop out.
  return new Map(
    entries.flatMap(({ ref, storage, initialFrame }) => {
      const item = itemById.get(ref.itemId)
      if (!item) return []
      const key = {
        storageKey: storageKey(item.id, storage),
        initialAbsoluteFrame: item.from + initialFrame,
      }
      return [[referenceKeyOf(ref), key]]
    }),
  )
}

function captureKeyframeVisuals(panel: HTMLElement, moved: ReadonlyMap<string, MovedKey>): KeyframeVisual[] {
  const elements = panel.querySelectorAll<HTMLElement>('[data-motion-item-id][data-motion-keyframe-id]')
  return [...elements].flatMap((element) => {
    const key = moved.get(referenceKey(dataOf(element, 'motionItemId'), dataOf(element, 'motionKeyframeId')))
    const { transform: inlineTransform, willChange: inlineWillChange } = element.style
    return key ? { element, key, inlineTransform, inlineWillChange } : []
  })
}

function captureConnectorVisuals(
  panel: HTMLElement,
  moved: ReadonlyMap<string, MovedKey>,
): ConnectorVisual[] {
  const connectors = panel.querySelectorAll<HTMLElement>('[data-motion-connector-from-keyframe-id]')
  return [...connectors].flatMap((element) => {
    const itemId = dataOf(element, 'motionItemId')
    const from = moved.get(referenceKey(itemId, dataOf(element, 'motionConnectorFromKeyframeId')))
    const to = moved.get(referenceKey(itemId, dataOf(element, 'motionConnectorToKeyframeId')))
    // With neither end moving the connector stays as it is.
    if (!from && !to) return []
    const { left: inlineLeft, width: inlineWidth, willChange: inlineWillChange } = element.style
    const initialLeft = Number.parseFloat(inlineLeft)
    const initialRight = initialLeft + Number.parseFloat(inlineWidth)
    // The right end is a sum, so a left or a width that does not parse makes it NaN; this one
    // check covers both.
    if (!Number.isFinite(initialRight)) return []
    const place = { initialLeft, initialRight, inlineLeft, inlineWidth, inlineWillChange }
    return { element, from, to, ...place }
  })
}

/**
 * Undefined stands for no panel, null for a panel that shows no range.
 */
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
  entries: readonly Pick<MotionDragEntry, 'ref' | 'key' | 'initialFrame'>[],
  itemById: ItemById,
  /** New frames by storage key. */
  proposed: ReadonlyMap<string, number>,
): { absoluteFrameByStorageKey: Map<string, number>; range: DragRange } | null {
  const absoluteFrameByStorageKey = new Map<string, number>()
  const itemIds = new Set<string>()
  // Infinities let the first key found set both ends.
  let [startFrame, endFrame] = [Number.POSITIVE_INFINITY, Number.NEGATIVE_INFINITY]
  for (const { ref, key, initialFrame } of entries) {
    const item = itemById.get(ref.itemId)
    if (!item) continue
    // A key without a proposed frame counts where it stands. With a layer from 100, a key at 10
    // that is proposed for 15 comes to 115.
    const frame = item.from + (proposed.get(key) ?? initialFrame)
    absoluteFrameByStorageKey.set(key, frame)
    startFrame = Math.min(startFrame, frame)
    endFrame = Math.max(endFrame, frame)
    itemIds.add(item.id)
  }
  // Without this the range would still run between the infinities.
  if (itemIds.size === 0) return null
  const range = { startFrame, endFrame, keyframeCount: entries.length, itemCount: itemIds.size }
  return { absoluteFrameByStorageKey, range }
}

/** Shows the keys at these frames. */
export function moveDragVisuals(
  { keyframeVisuals, connectorVisuals, rangeVisual }: KeyframeDragVisuals,
  { absoluteFrameByStorageKey, range }: NonNullable<ReturnType<typeof previewDragRange>>,
  { pixelsPerFrame, frameToX }: FrameScale,
  rangeText: (range: DragRange) => string,
): void {
  const scale = pixelsPerFrame()
  // Pixels from the initial place: from frame 110 to 115 at 8 pixels per frame gives 40. A key
  // without a new frame shifts by 0.
  const shiftOf = ({ storageKey, initialAbsoluteFrame: initial }: MovedKey) =>
    ((absoluteFrameByStorageKey.get(storageKey) ?? initial) - initial) * scale
  for (const { element, key } of keyframeVisuals) {
    element.style.transform = `translateX(${shiftOf(key)}px)`
  }
  for (const connector of connectorVisuals) {
    // Each end follows its own key. A connector from 40 to 120 whose right key alone shifts by 40
    // keeps its left and grows from 80 to 120 wide.
    const left = connector.initialLeft + (connector.from ? shiftOf(connector.from) : 0)
    const right = connector.initialRight + (connector.to ? shiftOf(connector.to) : 0)
    connector.element.style.left = `${left}px`
    // CSS rejects a negative width and would keep the former one, so the width stops at 0.
    connector.element.style.width = `${Math.max(0, right - left)}px`
  }
  if (!rangeVisual) return
  const { element, label, handles } = rangeVisual
  // The range is placed from its frames, not shifted from where it was.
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
  // The transform goes back in either case: a row that has drawn its key at the new place would
  // otherwise show it shifted a second time.
  for (const { element, inlineTransform, inlineWillChange } of keyframeVisuals) {
    Object.assign(element.style, { transform: inlineTransform, willChange: inlineWillChange })
  }
  for (const { element, inlineLeft: left, inlineWidth: width, inlineWillChange } of connectorVisuals) {
    // Object.assign passes over false, so without restored geometry only will-change is written.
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
      // The values were captured in the order of the handles, so the index fits. A null must
      // remove the attribute, as setAttribute would write the word "null".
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
