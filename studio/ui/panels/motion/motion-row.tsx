/*
 * Shows one layer of the motion list: a line with its name and time span and, when unfolded, the
 * lanes of its properties below. MotionRow works out the selection, the properties and the height
 * first, then gives the same shown frames to the layer line and to the lanes. Folded, the line
 * carries marks that stand for the keys of every lane; unfolded, the lanes take over. Clicks and
 * renames write to the stores or the document and come back as new state or props, so nothing is
 * kept in the row itself.
 */
import { type MouseEvent, memo, useLayoutEffect, useMemo } from 'react'
import { firstOf } from '@/base/known-entries'
import { useElement } from '@/base/use-element'
import { useStore } from '@/base/use-store'
import { updateItem } from '@/document/core/item-commands'
import { byFrame } from '@/document/core/keyframe-edits'
import { SelectionStore } from '@/document/core/selection-store'
import type { ItemKeyframes, TimelineItem } from '@/document/records'
import { CanvasEditingStore } from '@/ui/canvas/canvas-editing-store'
import { Button } from '@/ui/kit/button'
import { ChevronRightIcon } from '@/ui/kit/icons'
import { useNearView } from '@/ui/kit/near-view'
import { useTranslate } from '@/ui/kit/use-translate'
import { clusterByFrames, type ShownFrames, useShownKeyFrames } from '@/ui/timeline/keyframes/key-clusters'
import { rowPropertiesOf } from '@/ui/timeline/keyframes/key-rows'
import { proceduralBandsByProperty } from '@/ui/timeline/keyframes/procedural-bands'
import { RenameField } from '@/ui/timeline/rename-field'
import { itemTypeIcon } from './item-type-icon'
import { LaneRow } from './lane-row'
import {
  type ExpandedGroups,
  estimateLayerRowHeight,
  LANE_HEIGHT_PX,
  laneGroupsOf,
  listedProperties,
  type PropertyFilter,
  visibleVertexProperties,
} from './layer-lanes'
import { MotionPanelStore } from './motion-panel-store'
import { layoutLanes, motionScale } from './motion-scale'
import { ParentControl } from './parent-control'
import { sameItemExceptPosition } from './same-item'

interface MotionRowProps {
  item: TimelineItem
  itemKeyframes: ItemKeyframes | undefined
  filter: PropertyFilter
  isUnfolded: boolean
  expandedGroups: ExpandedGroups | undefined
  isLocked: boolean
  /** Draws the row only near what is seen. */
  isLazy: boolean
}

/**
 * One shared object for rows without stored groups. A new object on each render would change the
 * height memo's dependencies and work the height out again each time.
 */
const ALL_OPEN: ExpandedGroups = {}

/** A layer and, under it, the lanes of what it animates. Its height is known before it is drawn. */
export const MotionRow = memo(function MotionRow(props: MotionRowProps) {
  const { item, itemKeyframes, filter, isUnfolded, expandedGroups = ALL_OPEN, isLocked, isLazy } = props
  const row = useElement<HTMLDivElement>()
  // The outer block is rendered in any case, with its ref and its full height; only its content
  // waits for this. The list therefore keeps its length while rows come and go.
  const isDrawn = useNearView(row, isLazy)
  const isSelected = useStore(SelectionStore, (state) => state.selectedItemIdSet.has(item.id))
  const properties = useRowProperties(item, itemKeyframes, filter, isUnfolded)
  // Built from the same item, keyframes, properties, filter and groups that LayerLanes receives.
  // Something new that changes which lanes appear has to reach both, or the block's fixed height
  // no longer fits its content. Folded, this is 0 and the row is one lane high.
  const lanesHeight = useMemo(
    () => (isUnfolded ? estimateLayerRowHeight(item, itemKeyframes, properties, filter, expandedGroups) : 0),
    [isUnfolded, item, itemKeyframes, properties, filter, expandedGroups],
  )
  // Takes the largest key count of a single lane, not the sum: lanes of 4, 9 and 2 keys give 9.
  // Key frames count from the start of the layer, so its `from` goes along.
  const shown = useShownKeyFrames(longestLane(itemKeyframes), motionScale, item.from)
  return (
    // biome-ignore lint/a11y/useSemanticElements: it stands in a block of the list.
    <div
      ref={row}
      role="listitem"
      className="quobrix-motion-layer"
      data-motion-layer-item-id={item.id}
      data-selected={isSelected || undefined}
      style={{ height: LANE_HEIGHT_PX + lanesHeight }}
    >
      {isDrawn && (
        <>
          <LayerLine {...props} isSelected={isSelected} shown={shown} />
          {isUnfolded && (
            <div className="quobrix-motion-lanes" inert={isLocked}>
              <LayerLanes
                item={item}
                itemKeyframes={itemKeyframes}
                properties={properties}
                filter={filter}
                expandedGroups={expandedGroups}
                shown={shown}
                isLazy={isLazy}
              />
            </div>
          )}
        </>
      )}
    </div>
  )
}, laneRowUnchanged)

/**
 * True skips the render. The item is left to sameItemExceptPosition, while the other props are
 * compared by identity, so changed keyframes or groups must arrive as new objects to be seen.
 * After a skip the row goes on using the item of its last render.
 */
function laneRowUnchanged(previous: MotionRowProps, next: MotionRowProps): boolean {
  const { item: before, ...others } = previous
  return (
    sameItemExceptPosition(before, next.item) &&
    Object.entries(others).every(([name, value]) => value === next[name as keyof MotionRowProps])
  )
}

/**
 * A folded row gets an empty list without looking at its properties. Picked vertices narrow the
 * list only under the filter 'all'; under another filter it is returned whole, and
 * listedProperties applies the filter later in LayerLanes.
 */
function useRowProperties(
  item: TimelineItem,
  itemKeyframes: ItemKeyframes | undefined,
  filter: PropertyFilter,
  isUnfolded: boolean,
): readonly string[] {
  // Of other layers no points can be picked.
  const pickedVertices = useStore(CanvasEditingStore, (state) =>
    state.editing && 'itemId' in state.editing && state.editing.itemId === item.id
      ? state.selectedVertexIndices
      : NO_VERTICES,
  )
  return useMemo(() => {
    if (!isUnfolded) return []
    const all = rowPropertiesOf(item, itemKeyframes)
    return filter === 'all' ? visibleVertexProperties(all, itemKeyframes, pickedVertices) : all
  }, [item, itemKeyframes, filter, isUnfolded, pickedVertices])
}

/**
 * Shared so that the selector gives the same set for each row that is not being edited. A new set
 * on each call would count as a change and defeat the memo that depends on it.
 */
const NO_VERTICES: ReadonlySet<number> = new Set()

/**
 * When folded, keys that lie close together become one mark, placed at the first key of the
 * cluster. Marks use timeline frames: a key at 12 in a layer that starts at 100 is marked at 112.
 */
function LayerLine({
  item,
  itemKeyframes,
  isUnfolded,
  isSelected,
  shown,
}: MotionRowProps & { isSelected: boolean; shown: ShownFrames | null }) {
  const translate = useTranslate()
  const lanes = useElement<HTMLDivElement>()
  // Without a dependency list this runs after each render and before the paint. The span and the
  // marks carry only frame numbers in their data attributes, so new or changed ones have no place
  // until this has run.
  useLayoutEffect(() => layoutLanes(lanes.current))
  const isRenamed = useStore(MotionPanelStore, (state) => state.renamedItemId === item.id)
  const { setUnfolded } = MotionPanelStore.getState()
  const Icon = itemTypeIcon(item.type)
  // An empty label shows the translated kind instead. The rename field gets the raw label, so the
  // translated word is not offered as if it were the layer's name.
  const name = item.label || translate(`editor.propertiesSidebar.kind.${item.type}`)
  const { from, durationInFrames } = item
  return (
    <div className="quobrix-motion-lane">
      {/* biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: the name inside is the button. */}
      <div className="quobrix-motion-head" onClick={(event) => selectLayer(event, item.id)}>
        <button
          type="button"
          className="quobrix-layer-fold"
          aria-label={translate(`editor.layerTree.${isUnfolded ? 'fold' : 'unfold'}`)}
          aria-expanded={isUnfolded}
          data-unfolded={isUnfolded || undefined}
          onClick={(event) => {
            // The head around this button selects the layer on a click. Stopping the event here
            // lets a layer be folded without changing the selection.
            event.stopPropagation()
            setUnfolded(item.id, !isUnfolded)
          }}
        >
          <ChevronRightIcon size={14} />
        </button>
        <Icon size={14} />
        {isRenamed ? (
          <RenameField
            name={item.label}
            label={translate('editor.layerTree.rename')}
            onRename={(label) => updateItem(item.id, { label })}
            onEnd={() => MotionPanelStore.setState({ renamedItemId: null })}
          />
        ) : (
          <button
            type="button"
            className="quobrix-motion-name"
            dir="auto"
            aria-pressed={isSelected}
            data-tooltip=""
            onDoubleClick={() => MotionPanelStore.setState({ renamedItemId: item.id })}
          >
            {name}
          </button>
        )}
        <ParentControl item={item} />
      </div>
      <div ref={lanes} data-keyframe-lanes="">
        <div
          className="quobrix-motion-span"
          data-dopesheet-from-frame={from}
          data-dopesheet-to-frame={from + durationInFrames}
          style={{ '--kind': `var(--color-timeline-${item.type})` } as React.CSSProperties}
        />
        {!isUnfolded &&
          clusterByFrames(keyFramesOf(itemKeyframes), shown)
            .map(firstOf)
            .map(({ frame }) => (
              <i key={frame} className="quobrix-motion-mark" data-dopesheet-frame={from + frame} />
            ))}
      </div>
    </div>
  )
}

interface LayerLanesProps {
  item: TimelineItem
  itemKeyframes: ItemKeyframes | undefined
  properties: readonly string[]
  filter: PropertyFilter
  expandedGroups: ExpandedGroups
  shown: ShownFrames | null
  isLazy: boolean
}

function LayerLanes(props: LayerLanesProps) {
  const { item, itemKeyframes, properties, filter, expandedGroups, shown, isLazy } = props
  const translate = useTranslate()
  // Narrowed by the filter first, then grouped, so a group is built only from properties that are
  // listed.
  const groups = laneGroupsOf(listedProperties(item, itemKeyframes, properties, filter), expandedGroups)
  // Depends on the whole item because modifiers, duration and start all come from it. A property
  // without an entry simply gets an undefined band.
  const bands = useMemo(
    () => proceduralBandsByProperty(item.motionModifiers ?? [], item.durationInFrames, item.from),
    [item],
  )
  const { setGroupExpanded } = MotionPanelStore.getState()
  // The button sets the filter of the whole panel, so it changes the other rows too.
  if (groups.length === 0) {
    return (
      <div className="quobrix-motion-empty">
        {translate('editor.compose.noKeys')}
        <Button variant="link" size="xs" onClick={() => MotionPanelStore.setState({ filter: 'all' })}>
          {translate('timeline.keyframeEditor.showAll')}
        </Button>
      </div>
    )
  }
  // A closed group keeps its header, which is the way to open it again, and drops its lanes.
  return groups.map(({ id, label, properties: listed, hasHeader, isOpen }) => (
    <section key={id} aria-label={label}>
      {hasHeader && (
        <button
          type="button"
          className="quobrix-keyframe-group"
          aria-expanded={isOpen}
          onClick={() => setGroupExpanded(item.id, id, !isOpen)}
        >
          <ChevronRightIcon size={12} />
          {label}
        </button>
      )}
      {isOpen &&
        listed.map((property) => (
          <LaneRow
            key={property}
            item={item}
            itemKeyframes={itemKeyframes}
            property={property}
            band={bands.get(property)}
            shown={shown}
            isLazy={isLazy}
          />
        ))}
    </section>
  ))
}

/**
 * A plain click selects this layer alone. With Control, Command or Shift it is added or taken out;
 * Shift does not select a range.
 */
function selectLayer(event: MouseEvent, itemId: string): void {
  const { selectedItemIds, selectItems } = SelectionStore.getState()
  if (!event.ctrlKey && !event.metaKey && !event.shiftKey) {
    selectItems([itemId])
    return
  }
  // A shorter list means the layer was selected. With a and b selected, b leaves a, while c gives
  // a, b, c with the newest last.
  const others = selectedItemIds.filter((id) => id !== itemId)
  selectItems(others.length < selectedItemIds.length ? others : [...others, itemId])
}

/** Where anything in the layer is keyed. */
function keyFramesOf(itemKeyframes: ItemKeyframes | undefined): { frame: number }[] {
  // Keys of several lanes at one frame count once, which also keeps the frame unique as the React
  // key of a mark.
  const frames = new Set(
    lanesOf(itemKeyframes).flatMap(({ keyframes }) => keyframes.map(({ frame }) => frame)),
  )
  // The set holds frames lane by lane: keys at 0, 20 and at 10, 20 arrive as 0, 20, 10 and have to
  // be sorted to 0, 10, 20.
  return Array.from(frames, (frame) => ({ frame })).sort(byFrame)
}

function longestLane(itemKeyframes: ItemKeyframes | undefined): number {
  // The leading 0 answers for a layer without lanes, where Math.max of nothing would be -Infinity.
  return Math.max(0, ...lanesOf(itemKeyframes).map(({ keyframes }) => keyframes.length))
}

function lanesOf(itemKeyframes: ItemKeyframes | undefined) {
  // A layer without keyframes and a missing list both count as empty, so callers need no checks of
  // their own.
  const { properties = [], vectorProperties = [], discreteProperties = [] } = itemKeyframes ?? {}
  return [...properties, ...vectorProperties, ...discreteProperties]
}
