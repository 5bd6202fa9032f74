/*
 * Draws one property as a lane: its name, value fields and key buttons, and beside them a strip
 * with its keys. The lane's data is built from the item and its keyframes, keys that lie close
 * together are joined into clusters, and the clusters yield both the buttons and the lines between
 * them. Elements carry timeline frames as data attributes, and a layout pass after each render
 * puts them in place. A press on a key goes to the drag code, which reads item, property and key
 * ids back from the button; a double click on the bare strip adds a key.
 */
import { type CSSProperties, type MouseEvent, useLayoutEffect, useMemo, useRef } from 'react'
import { fittedTransform } from '@/animation/values/fitted-transform'
import { baseValueOf, interpolateLane, valueAtFrame } from '@/animation/values/interpolation'
import { firstOf } from '@/base/known-entries'
import { translateOr } from '@/base/translate'
import { useElement } from '@/base/use-element'
import { useStore } from '@/base/use-store'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import type { ItemKeyframes, TimelineItem } from '@/document/records'
import { openTimelineCanvas } from '@/editing/keys/evaluation-context'
import { addKeyframe, addVectorKeyframe, setDiscreteKeyframes } from '@/editing/keys/keyframe-commands'
import { findKeyframeLane } from '@/editing/keys/lanes'
import type { PropertyValue } from '@/editing/records'
import { useNearView } from '@/ui/kit/near-view'
import { useTranslate } from '@/ui/kit/use-translate'
import { MotionBand } from '@/ui/timeline/keyframes/bake-band'
import {
  clusterByFrames,
  clusterTitle,
  linesBetween,
  type ShownFrames,
} from '@/ui/timeline/keyframes/key-clusters'
import { standFor } from '@/ui/timeline/keyframes/key-marquee'
import { type KeyRow, keyRowOf, type RowKey } from '@/ui/timeline/keyframes/key-rows'
import { DiscreteKeyframeToggleButton, KeyframeToggleButton } from '@/ui/timeline/keyframes/keyframe-toggle'
import type { ProceduralBand } from '@/ui/timeline/keyframes/procedural-bands'
import { keyframePropertyLabel, keyframePropertyShortLabel } from '@/ui/timeline/keyframes/property-labels'
import { PropertyLinkButton } from '@/ui/timeline/keyframes/property-link'
import { keyValueText } from '@/ui/timeline/keyframes/value-text'
import { startMotionKeyDrag } from './key-drag'
import { LaneFields } from './lane-fields'
import { type VectorPairRow, vectorPairsOf } from './layer-lanes'
import { MotionKeysStore, referenceKey } from './motion-keys'
import { layoutLanes, motionScale } from './motion-scale'

/**
 * The row's own keys hold the first number of a vector; `pair` is set when the property is the
 * primary half of one, and brings the second.
 */
export interface MotionLane extends KeyRow {
  pair?: LanePair
}

export interface LanePair extends VectorPairRow {
  /** The same keys with their second number. */
  secondaryKeys: readonly RowKey[]
}

interface LaneRowProps {
  item: TimelineItem
  itemKeyframes: ItemKeyframes | undefined
  property: string
  band: ProceduralBand | undefined
  shown: ShownFrames | null
  /** Draws the lane only near what is seen. */
  isLazy: boolean
}

/** One property: its name, its value, its diamond, and its keys on the timeline. */
export function LaneRow(props: LaneRowProps) {
  const row = useRef<HTMLDivElement>(null)
  const isDrawn = useNearView(row, props.isLazy)
  // The outer element is there even while the lane is not drawn, because nearness is measured on
  // it.
  return (
    <div ref={row} className="quobrix-motion-lane">
      {isDrawn && <Lane {...props} />}
    </div>
  )
}

function Lane({ item, itemKeyframes, property, band, shown }: LaneRowProps) {
  // Rebuilt when the item, its keyframes or the property changes, not on each zoom or scroll. The
  // clusters below depend on the shown frames as well and are worked out at every render.
  const lane = useMemo(() => laneOf(item, itemKeyframes, property), [item, itemKeyframes, property])
  const { keys, kind, pair } = lane
  const clusters = clusterByFrames(keys, shown)
  // The result is not used: the labels below come from plain functions, which cannot make this
  // component render again by themselves.
  useTranslate()
  const label = pair
    ? translateOr(`keyframes.properties.${pair.property}`, keyframePropertyLabel(pair.property))
    : keyframePropertyShortLabel(property)
  const itemIds = useMemo(() => [item.id], [item.id])
  const addKey = (event: MouseEvent<HTMLElement>) => {
    // A double click on a key, a line or the band bubbles up to here as well; just the bare strip
    // may add a key.
    if (event.target !== event.currentTarget) return
    // Measured from the strip's left edge, which is what `xToFrame` expects; the result is a frame
    // of the timeline, not of the item.
    const x = event.clientX - event.currentTarget.getBoundingClientRect().left
    addLaneKeyframe(item.id, property, motionScale.xToFrame(x))
  }
  const lanes = useElement<HTMLDivElement>()
  // Without a dependency list it runs after each render and before the browser paints, so new or
  // changed keys are not seen out of place.
  useLayoutEffect(() => layoutLanes(lanes.current))
  return (
    <>
      <div
        className="quobrix-keyframe-property"
        data-pair={pair ? '' : undefined}
        {...(kind === 'number' && { 'data-link-item-id': item.id, 'data-link-property': property })}
      >
        <span className="quobrix-keyframe-label" data-tooltip="">
          {label}
        </span>
        <span className="quobrix-keyframe-tools">
          {kind === 'number' && <PropertyLinkButton itemId={item.id} property={property} />}
        </span>
        <LaneFields item={item} lane={lane} label={label} />
        {kind === 'stepped' ? (
          <DiscreteKeyframeToggleButton itemIds={itemIds} property={property} />
        ) : (
          <KeyframeToggleButton itemIds={itemIds} property={property} />
        )}
      </div>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the diamond beside it does the same for the keyboard. */}
      <div ref={lanes} data-keyframe-lanes="" onDoubleClick={addKey}>
        {band && <MotionBand item={item} band={band} />}
        {linesBetween(clusters, shown).map(({ from, to }) => (
          <LaneConnector key={to.id} item={item} from={from} to={to} />
        ))}
        {clusters.map((cluster) => (
          <LaneKey
            key={firstOf(cluster).id}
            item={item}
            property={property}
            label={label}
            keyframes={cluster}
          />
        ))}
      </div>
    </>
  )
}

/**
 * A vector is found by its primary half, so a row for another property stays plain. The second
 * number's keys come from the same `keyRowOf`, with the same canvas, as the first's.
 */
function laneOf(item: TimelineItem, itemKeyframes: ItemKeyframes | undefined, property: string): MotionLane {
  const canvas = openTimelineCanvas()
  const row = keyRowOf(item, itemKeyframes, property, canvas)
  const pair = vectorPairsOf(item, itemKeyframes).find(({ primary }) => primary === property)
  if (!pair) return row
  const secondaryKeys = keyRowOf(item, itemKeyframes, pair.secondary, canvas).keys
  return { ...row, pair: { ...pair, secondaryKeys } }
}

/**
 * Key frames count from the item's start; adding `item.from` turns them into timeline frames, so
 * frame 5 of an item that starts at 100 is written as 105. The easing of the left key decides
 * whether the line is drawn as held. `|| undefined` removes the attribute, since React would write
 * a false one out as the text "false".
 */
function LaneConnector({ item, from, to }: { item: TimelineItem; from: RowKey; to: RowKey }) {
  return (
    <div
      className="quobrix-key-connector"
      data-held={from.easing === 'hold' || undefined}
      data-motion-item-id={item.id}
      data-motion-connector-from-keyframe-id={from.id}
      data-motion-connector-to-keyframe-id={to.id}
      data-dopesheet-from-frame={item.from + from.frame}
      data-dopesheet-to-frame={item.from + to.frame}
      data-dopesheet-responsive-inset={7}
    />
  )
}

interface LaneKeyProps {
  item: TimelineItem
  property: string
  label: string
  /** Several where they lie too close to be told apart: they are pressed and moved as one. */
  keyframes: readonly RowKey[]
}

function LaneKey({ item, property, label, keyframes }: LaneKeyProps) {
  const translate = useTranslate()
  // The first key lends a cluster its id, frame and fill, while `standFor` is given the ids of
  // all, so that a press can reach each of them.
  const keyframe = firstOf(keyframes)
  const { id, frame, value, easing, roving, discreteValue } = keyframe
  const ids = keyframes.map((key) => key.id)
  const isCluster = ids.length > 1
  // A cluster shows as selected when each of its keys is, the same rule that `chooseMotionKeys`
  // goes by when it is pressed.
  const isSelected = useStore(MotionKeysStore, (state) =>
    ids.every((keyframeId) => state.selected.has(referenceKey(item.id, keyframeId))),
  )
  const title = isCluster
    ? clusterTitle(label, keyframes)
    : translate('timeline.keyframeEditor.key', {
        label,
        frame: Math.round(frame),
        value: keyValueText(property, keyframe),
      })
  // The shape goes by the first match: a cluster hides that its first key is roving or held, and
  // roving goes before held. A text value, such as a colour, fills the key through a CSS variable.
  // A stepped value is written on the key unless it stands for several.
  return (
    <button
      type="button"
      tabIndex={-1}
      className="quobrix-key"
      data-motion-item-id={item.id}
      data-motion-keyframe-id={id}
      ref={standFor(ids)}
      data-motion-property={property}
      data-dopesheet-frame={item.from + frame}
      data-shape={isCluster ? 'group' : roving ? 'roving' : easing === 'hold' ? 'held' : 'key'}
      data-selected={isSelected || undefined}
      style={typeof value === 'string' ? ({ '--key-fill': value } as CSSProperties) : undefined}
      aria-label={title}
      aria-pressed={isSelected}
      data-tooltip={title}
      onPointerDown={startMotionKeyDrag}
    >
      {discreteValue !== undefined && !isCluster && <span>{String(discreteValue)}</span>}
    </button>
  )
}

/** With the value that the lane has there by its keys alone. */
function addLaneKeyframe(itemId: string, property: string, timelineFrame: number): void {
  const item = ItemsStore.getState().itemById.get(itemId)
  // For an item that starts at 100 and lasts 30 frames, timeline frame 129 becomes 29 and is
  // accepted; 130 becomes 30 and is refused, as is a frame before the start.
  const frame = Math.round(timelineFrame) - (item?.from ?? 0)
  if (!item || frame < 0 || frame >= item.durationInFrames) return
  const container = KeyframesStore.getState().getKeyframesForItem(itemId)
  const canvas = openTimelineCanvas()
  const pair = vectorPairsOf(item, container).find(({ primary }) => primary === property)
  if (pair) {
    // What the pair is worth apart from its keys: a scale rests at 100 on both axes, other pairs
    // at the item's fitted transform.
    const base = fittedTransform(item, canvas)
    const rest =
      pair.property === 'scale'
        ? { x: 100, y: 100 }
        : { x: Number(base[pair.primary as 'x']), y: Number(base[pair.secondary as 'y']) }
    // Taken from the lane as it runs now, so the new key records the value already there. Both
    // numbers go into one vector key, and the return keeps the code for plain lanes from adding
    // another.
    const value = interpolateLane(pair.property, pair.keyframes, frame, rest, canvas.fps)
    addVectorKeyframe(itemId, pair.property, { frame, value, easing: 'linear' })
    return
  }
  const lane = findKeyframeLane(container, property)
  // Handed to `valueAtFrame` along with the keys, which are an empty list when the property has no
  // lane yet; 0 stands in if the item has no base value either.
  const base = baseValueOf(item, property, canvas) as PropertyValue | undefined
  const interpolation = container?.properties.find((entry) => entry.property === property)?.colorInterpolation
  const value = valueAtFrame(property, lane?.keyframes ?? [], frame, base ?? 0, canvas.fps, interpolation)
  // Stepped lanes are written by a command of their own; a property without a lane takes the other
  // path.
  if (lane?.kind === 'discrete') setDiscreteKeyframes([{ itemId, property, frame, value }])
  else addKeyframe(itemId, property, frame, value as number | string)
}
