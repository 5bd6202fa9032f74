/*
 * Draws a clip's keyframes as a sheet, with a heading row for each group and, while the group is
 * open, a row for each of its properties. React decides which elements exist and gives them frames
 * and key ids as data attributes; the layout functions turn those into styles after a render, and
 * again when the view or the drag preview changes. Selection, locks and open groups come from
 * KeyframeEditorStore. A press on a key starts a key drag, and one on an empty lane starts the
 * marquee.
 */
import { type CSSProperties, memo, type PointerEvent, useLayoutEffect } from 'react'
import { firstOf } from '@/base/known-entries'
import { useElement } from '@/base/use-element'
import { useStore } from '@/base/use-store'
import type { TimelineItem } from '@/document/records'
import { ChevronRightIcon } from '@/ui/kit/icons'
import { useTranslate } from '@/ui/kit/use-translate'
import { MotionBand } from './bake-band'
import { clustersOfGroup, type DopesheetGroup } from './dopesheet-groups'
import { attachDopesheetLayout, layoutDopesheetElements } from './dopesheet-layout'
import './dopesheet.css'
import { KeyframeEditorStore } from './editor-store'
import {
  clusterByFrames,
  clusterTitle,
  linesBetween,
  type ShownFrames,
  useShownKeyFrames,
} from './key-clusters'
import { startKeyDrag } from './key-drag'
import { standFor, startKeyMarquee } from './key-marquee'
import type { KeyRow, RowKey } from './key-rows'
import type { ProceduralBand } from './procedural-bands'
import { PropertyCell } from './property-cell'
import { keyframePropertyLabel } from './property-labels'
import { keyValueText } from './value-text'

interface DopesheetProps {
  item: TimelineItem
  groups: readonly DopesheetGroup[]
  /**
   * Keyed by property; a row without an entry has no band.
   */
  bands: ReadonlyMap<string, ProceduralBand>
}

/** Each property a row of keys on the clip's time. What moves keys writes styles, not React. */
export const Dopesheet = memo(function Dopesheet({ item, groups, bands }: DopesheetProps) {
  const sheet = useElement<HTMLDivElement>()
  const marquee = useElement<HTMLDivElement>()
  const expandedGroups = useStore(KeyframeEditorStore, (state) => state.expandedGroups)
  const rows = groups.flatMap((group) => group.rows)
  // Goes by the row with the most keys. The 0 stands in when there are no rows, where Math.max
  // would give -Infinity.
  const shown = useShownKeyFrames(Math.max(0, ...rows.map(({ keys }) => keys.length)))
  // Subscribes once for the life of the sheet; the function it returns ends the subscriptions on
  // unmount.
  useLayoutEffect(() => attachDopesheetLayout(sheet.current), [])
  // Has no dependency list on purpose: keys drawn by this render have no left until the layout
  // writes it, and neither store need change for that to happen.
  useLayoutEffect(() => layoutDopesheetElements(sheet.current))

  const pressEmptyPlace = (event: PointerEvent<HTMLElement>) => {
    // Presses bubble up here from the whole sheet, so those on headings and property cells have to
    // be left out.
    if ((event.target as Element).closest('[data-keyframe-lanes]')) startKeyMarquee(event, marquee.current)
  }
  return (
    <div className="quobrix-dopesheet" ref={sheet} onPointerDown={pressEmptyPlace}>
      {groups.map((group) => {
        // A group counts as open until the store has an entry for it.
        const isExpanded = expandedGroups[group.id] ?? true
        return (
          <section key={group.id} aria-label={group.label}>
            <GroupRow group={group} shown={shown} isExpanded={isExpanded} />
            {isExpanded &&
              group.rows.map((row) => (
                <PropertyLaneRow
                  key={row.property}
                  item={item}
                  row={row}
                  shown={shown}
                  band={bands.get(row.property)}
                />
              ))}
          </section>
        )
      })}
      <div className="quobrix-marquee" ref={marquee} />
    </div>
  )
})

interface GroupRowProps {
  group: DopesheetGroup
  shown: ShownFrames | null
  isExpanded: boolean
}

/** The group's keys together: those of one frame are moved as one. */
function GroupRow({ group, shown, isExpanded }: GroupRowProps) {
  const selectedIds = useStore(KeyframeEditorStore, (state) => state.selectedIds)
  return (
    <div className="quobrix-dopesheet-row" data-group="">
      <GroupHeading group={group} isExpanded={isExpanded} />
      <div data-keyframe-lanes="">
        {clustersOfGroup(group, shown).map((cluster) => {
          // Clusters differ in the slot of their first key, so its frame is unique within the
          // group and can serve as the React key.
          const { frame } = firstOf(cluster)
          // The dot is marked as selected when all of these are, and a press drags them all. The
          // first id also lets the layout find that key's previewed frame, so the dot moves along
          // during a drag.
          const ids = cluster.map(({ id }) => id)
          return (
            <button
              key={frame}
              type="button"
              tabIndex={-1}
              className="quobrix-key"
              data-shape="group"
              data-selected={ids.every((id) => selectedIds.has(id)) || undefined}
              // The dot of a group is laid out as the first of its keys.
              data-dopesheet-frame={frame}
              data-motion-group-keyframe-id={ids[0]}
              aria-label={`${group.label}, ${frame}`}
              onPointerDown={(event) => startKeyDrag(event, ids)}
            />
          )
        })}
      </div>
    </div>
  )
}

/**
 * Keeps no state of its own: a click writes the opposite of isExpanded to the store, and the new
 * value comes back through the props.
 */
export function GroupHeading({ group, isExpanded }: { group: DopesheetGroup; isExpanded: boolean }) {
  return (
    <button
      type="button"
      className="quobrix-keyframe-group"
      aria-expanded={isExpanded}
      onClick={() => KeyframeEditorStore.getState().setExpanded([group.id], !isExpanded)}
    >
      <ChevronRightIcon size={12} />
      {group.label}
    </button>
  )
}

interface PropertyLaneRowProps {
  item: TimelineItem
  row: KeyRow
  shown: ShownFrames | null
  band?: ProceduralBand
}

function PropertyLaneRow({ item, row, shown, band }: PropertyLaneRowProps) {
  const { property } = row
  // Connectors and buttons are both made from these clusters, so they agree on which keys count as
  // one.
  const clusters = clusterByFrames(row.keys, shown)
  return (
    <div className="quobrix-dopesheet-row">
      <PropertyCell item={item} row={row} />
      <div data-keyframe-lanes="">
        {band && <MotionBand item={item} band={band} />}
        {linesBetween(clusters, shown).map(({ from, to }) => (
          <Connector key={to.id} itemId={item.id} from={from} to={to} />
        ))}
        {clusters.map((keys) => (
          <KeyButton key={firstOf(keys).id} itemId={item.id} property={property} keyframes={keys} />
        ))}
      </div>
    </div>
  )
}

/**
 * The line behind two neighbouring keys. It carries ids as well as frames because the layout
 * prefers the previewed frame of an id, which keeps the ends on keys that are being dragged. The
 * inset of 7 applies to spans wider than 22 px: ends at 100 and 140 give left 107 and width 26,
 * while 100 and 120 give left 100 and width 20.
 */
function Connector({ itemId, from, to }: { itemId: string; from: RowKey; to: RowKey }) {
  return (
    <div
      className="quobrix-key-connector"
      data-testid="keyframe-connector"
      data-held={from.easing === 'hold' || undefined}
      data-motion-item-id={itemId}
      data-motion-connector-from-keyframe-id={from.id}
      data-motion-connector-to-keyframe-id={to.id}
      data-dopesheet-from-frame={from.frame}
      data-dopesheet-to-frame={to.frame}
      data-dopesheet-responsive-inset={7}
    />
  )
}

interface KeyButtonProps {
  itemId: string
  property: string
  /** Several where they lie too close to be told apart: they are pressed and moved as one. */
  keyframes: readonly RowKey[]
}

function KeyButton({ itemId, property, keyframes }: KeyButtonProps) {
  const translate = useTranslate()
  // The first key stands for the cluster: its id and frame place the button, and its value, if a
  // string, fills it.
  const keyframe = firstOf(keyframes)
  const { id, frame, value, discreteValue, easing, roving } = keyframe
  const ids = keyframes.map((key) => key.id)
  // Decides the shape before anything else: a cluster looks like a group even if its first key is
  // roving or held, and it shows no discrete value.
  const isCluster = ids.length > 1
  // A cluster with some keys unselected counts as not selected.
  const isSelected = useStore(KeyframeEditorStore, (state) => ids.every((key) => state.selectedIds.has(key)))
  // The lock belongs to the property, so it disables all keys of the row together.
  const isLocked = useStore(KeyframeEditorStore, (state) => state.lockedProperties.has(property))
  const label = keyframePropertyLabel(property)
  // The frame is rounded for the words alone; the layout attribute keeps the exact one, so a key
  // between two frames stands where it is.
  const title = isCluster
    ? clusterTitle(label, keyframes)
    : translate(`timeline.keyframeEditor.${isLocked ? 'lockedKey' : 'key'}`, {
        label,
        frame: Math.round(frame),
        value: keyValueText(property, keyframe),
      })
  return (
    <button
      type="button"
      tabIndex={-1}
      className="quobrix-key"
      data-testid={`row-keyframe-${property}-${id}`}
      data-motion-item-id={itemId}
      data-motion-keyframe-id={id}
      ref={standFor(ids)}
      data-dopesheet-frame={frame}
      data-shape={isCluster ? 'group' : roving ? 'roving' : easing === 'hold' ? 'held' : 'key'}
      data-selected={isSelected || undefined}
      style={typeof value === 'string' ? ({ '--key-fill': value } as CSSProperties) : undefined}
      aria-label={title}
      aria-pressed={isSelected}
      data-tooltip={title}
      disabled={isLocked}
      onPointerDown={(event) => {
        // Pressing a key also makes its property the active one. The dot of a group has no such
        // step, as its keys may belong to several properties.
        KeyframeEditorStore.setState({ activeProperty: property })
        startKeyDrag(event, ids)
      }}
    >
      {discreteValue !== undefined && !isCluster && <span>{String(discreteValue)}</span>}
    </button>
  )
}
