/*
 * Shows the layers of the open timeline as rows of keys under a common ruler, with toolbar,
 * playhead and menus. `MotionPanel` binds the hotkeys and holds the frame, `LayerSheet` handles
 * pointer, wheel and menus, and `LayerRows` draws the list from the stores. All horizontal
 * positions go through the shared `motionScale`, so ruler, playhead, scrollbar and zoom agree.
 * Both the drawing and the scrolling to a new copy rely on the same order of layers and the same
 * rough heights, so these must change together.
 */
import {
  type MouseEvent,
  type PointerEvent,
  useEffect,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from 'react'
import type { Point } from '@/base/geometry'
import { useElement } from '@/base/use-element'
import { useStore } from '@/base/use-store'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { activeTimelineEnd } from '@/document/core/open-timeline'
import { PlaybackStore } from '@/document/core/playback-store'
import { SelectionStore } from '@/document/core/selection-store'
import { resolveTracks } from '@/document/core/tracks'
import type { ItemKeyframes, TimelineItem, Track } from '@/document/records'
import { RowBlocks, showRow } from '@/ui/kit/row-blocks'
import { useTranslate } from '@/ui/kit/use-translate'
import '@/ui/panels/layers/layer-tree.css'
import '@/ui/timeline/keyframes/dopesheet.css'
import { attachEditorWheel } from '@/ui/timeline/keyframes/editor-wheel'
import { attachScalePlayhead, FrameRuler } from '@/ui/timeline/keyframes/frame-ruler'
import { startMarqueeOverKeys } from '@/ui/timeline/keyframes/key-marquee'
import { KeyframeEditorPanel } from '@/ui/timeline/keyframes/keyframe-editor-panel'
import { OverviewScrollbar } from '@/ui/timeline/keyframes/overview-scrollbar'
import { bindHotkeys, usePanelHotkeys } from '@/ui/timeline/keyframes/panel-hotkeys'
import { TimelineDialogs, type TimelinePanelProps } from '@/ui/timeline/timeline-panel'
import { useTimelineHotkeys } from '@/ui/timeline/use-timeline-hotkeys'
import { onNewSelectedClips } from '@/ui/timeline/viewport/reveal'
import { chooseMotionKeys, motionRefsOf } from './key-drag'
import { duplicateLayers, pasteLayers } from './layer-copies'
import { LANE_HEIGHT_PX } from './layer-lanes'
import { MotionKeysStore, referenceKeyOf } from './motion-keys'
import { LayerContextMenu, MotionKeyMenu } from './motion-menus'
import { MotionRow } from './motion-row'
import './motion-panel.css'
import { MotionPanelStore } from './motion-panel-store'
import { followMotionScale, motionScale } from './motion-scale'
import { MotionToolbar } from './motion-toolbar'
import { RetimeRange } from './retime-range'
import { easeSelectedMotionKeys, removeSelectedMotionKeys } from './selected-keys'

type MotionPanelProps = Pick<TimelinePanelProps, 'isMinimized' | 'onToggleMinimized' | 'addMenu'>

const ZOOM_STEP = 1.25
/** Fewer rows are drawn at once. */
const LAZY_FROM_LAYERS = 12

const VIEW_HOTKEYS = {
  // Zooming in passes 0.8 and zooming out 1.25, so one step each way leads back to the same range.
  ZOOM_IN_TIMELINE: () => zoomAboutPlayhead(1 / ZOOM_STEP),
  ZOOM_OUT_TIMELINE: () => zoomAboutPlayhead(ZOOM_STEP),
  // `contentFrameMax` is the last frame, so the length is one more: a last frame of 99 means 100
  // frames.
  FIT_TIMELINE: () => motionScale.showWhole(motionScale.store.getState().contentFrameMax + 1),
}

/** In this panel copies of layers get tracks of their own. */
const LAYER_HOTKEYS = {
  DUPLICATE: () => duplicateLayers(SelectionStore.getState().selectedItemIds),
  PASTE: () => pasteLayers(PlaybackStore.getState().currentFrame),
}

/**
 * These act on the selected keys and are handed over only while there are some; Delete and the
 * rest would otherwise be taken from the layers.
 */
const KEY_HOTKEYS = {
  DELETE: removeSelectedMotionKeys,
  EASY_EASE: () => easeSelectedMotionKeys('both'),
  EASY_EASE_IN: () => easeSelectedMotionKeys('in'),
  EASY_EASE_OUT: () => easeSelectedMotionKeys('out'),
  CLEAR_SELECTION: () => MotionKeysStore.getState().select([]),
}

/** The layers of the open timeline with their keys, in the place of its tracks. */
export function MotionPanel({ isMinimized = false, ...toolbar }: MotionPanelProps) {
  const layers = useRef<HTMLDivElement>(null)
  // Selecting the boolean rather than the map keeps the panel from rendering again at each change
  // of the selection.
  const hasKeys = useStore(MotionKeysStore, (state) => state.selected.size > 0)
  useTimelineHotkeys(VIEW_HOTKEYS)
  useEffect(() => bindHotkeys(LAYER_HOTKEYS), [])
  usePanelHotkeys(layers, hasKeys ? KEY_HOTKEYS : null)
  return (
    <section className="quobrix-timeline quobrix-motion" data-minimized={isMinimized}>
      <div ref={layers} className="quobrix-motion-layers">
        <MotionToolbar isMinimized={isMinimized} {...toolbar} />
        {!isMinimized && <LayerSheet />}
      </div>
      {!isMinimized && <KeyframeEditorPanel />}
      <TimelineDialogs />
    </section>
  )
}

/**
 * A null `itemId` means the menu for keys; otherwise it names the layer under the pointer.
 */
type OpenMenu = { at: Point; itemId: string } | { at: Point; itemId: null }

function LayerSheet() {
  const translate = useTranslate()
  const sheet = useElement<HTMLElement>()
  const rows = useElement<HTMLDivElement>()
  const playhead = useElement<HTMLDivElement>()
  const marquee = useElement<HTMLDivElement>()
  const [menu, setMenu] = useState<OpenMenu | null>(null)
  const totalFrames = useStore(ItemsStore, activeTimelineEnd)
  // The scale must know the length before the browser paints, or the rows would show for a moment
  // at the old one.
  useLayoutEffect(() => motionScale.followLength(totalFrames), [totalFrames])
  useLayoutEffect(() => attachScalePlayhead(playhead.current, motionScale), [])
  useLayoutEffect(() => followMotionScale(rows.current), [])
  useEffect(() => attachEditorWheel(sheet.current, motionScale), [])
  // Copies lie behind all other layers, at the end of the list.
  useEffect(
    () =>
      onNewSelectedClips(([copy]) => {
        // The effect runs once, so the stores are read at the time of the event; values from the
        // render would be out of date.
        const { items, tracks } = ItemsStore.getState()
        // The same order as in `LayerRows`, because `showRow` is given an index into this list.
        const layers = topDown(items, tracks)
        const at = layers.findIndex(({ id }) => id === copy.id)
        // An item that is not in the list has index -1 and is not scrolled to.
        if (at >= 0) showRow(rows.current, layers, at, roughRowHeight)
      }),
    [],
  )

  const pressEmptyPlace = (event: PointerEvent<HTMLElement>) => {
    // Presses on names, buttons or the space outside the lanes start no marquee.
    if (!(event.target as Element).closest('[data-keyframe-lanes]')) return
    const { selected, select } = MotionKeysStore.getState()
    // Keys beside the view have no button.
    const kept = event.shiftKey ? [...selected.values()] : []
    startMarqueeOverKeys(event, marquee.current, {
      // One button can stand for several keys and counts as selected only when all of them are.
      isSelected: (key) => motionRefsOf(key).every((ref) => selected.has(referenceKeyOf(ref))),
      // `kept` was taken at the press, so with Shift a marquee that shrinks again gives up only
      // what it had added itself. A key in both lists is stored once, as the store maps by
      // reference key.
      select: (keys) => select([...kept, ...keys.flatMap(motionRefsOf)]),
    })
  }
  const openMenu = (event: MouseEvent) => {
    const target = event.target as Element
    const key = target.closest<HTMLElement>('[data-motion-keyframe-id]')
    const itemId = target.closest<HTMLElement>('[data-motion-layer-item-id]')?.dataset.motionLayerItemId
    // Text fields keep the browser's own menu, and so do places outside the rows.
    if (target.closest('input') || !itemId) return
    event.preventDefault()
    const at = { x: event.clientX, y: event.clientY }
    if (key) {
      // The selection comes first, since the entries of the key menu work on it and are not told
      // which key was clicked.
      chooseMotionKeys({ shiftKey: false }, motionRefsOf(key))
      setMenu({ at, itemId: null })
      return
    }
    const { selectedItemIdSet, selectItems } = SelectionStore.getState()
    // A click inside the selection keeps it, so the menu serves all selected layers; a click
    // outside replaces it with that one layer.
    if (!selectedItemIdSet.has(itemId)) selectItems([itemId])
    setMenu({ at, itemId })
  }
  return (
    <section
      ref={sheet}
      className="quobrix-keyframe-body"
      aria-label={translate('editor.compose.title')}
      data-motion-panel=""
      tabIndex={-1}
      onContextMenu={openMenu}
    >
      <div className="quobrix-keyframe-corner quobrix-motion-columns">
        <span>{translate('editor.panels.layers')}</span>
        <span>{translate('editor.compose.parent')}</span>
      </div>
      <FrameRuler scale={motionScale} onSeek={seek}>
        <RetimeRange />
      </FrameRuler>
      {/* biome-ignore lint/a11y/useSemanticElements: blocks stand between the list and its rows. */}
      <div
        ref={rows}
        role="list"
        className="quobrix-motion-rows"
        data-testid="motion-layer-scroll-area"
        onPointerDown={pressEmptyPlace}
      >
        <LayerRows />
        <div className="quobrix-marquee" ref={marquee} aria-hidden="true" />
      </div>
      <div className="quobrix-keyframe-playhead" aria-hidden="true">
        <div ref={playhead} />
      </div>
      <div className="quobrix-keyframe-corner" />
      <OverviewScrollbar scale={motionScale} />
      {menu && menu.itemId === null && <MotionKeyMenu at={menu.at} onClose={() => setMenu(null)} />}
      {menu?.itemId && <LayerContextMenu {...menu} itemId={menu.itemId} onClose={() => setMenu(null)} />}
    </section>
  )
}

function LayerRows() {
  const translate = useTranslate()
  const items = useStore(ItemsStore, (state) => state.items)
  const tracks = useStore(ItemsStore, (state) => state.tracks)
  const keyframesByItemId = useStore(KeyframesStore, (state) => state.keyframesByItemId)
  const { filter, unfoldedLayers, expandedGroups } = useStore(MotionPanelStore, (state) => state)
  // Locking is read from the resolved tracks, not from the raw ones in the store.
  const trackById = useMemo(() => new Map(resolveTracks(tracks).map((track) => [track.id, track])), [tracks])
  const layers = useMemo(() => topDown(items, tracks), [items, tracks])
  // A stored `false` wins over the keys, so a layer that was closed by hand stays closed when it
  // gains more of them.
  const isUnfolded = ({ id }: TimelineItem) =>
    unfoldedLayers[id] ?? countKeyedLanes(keyframesByItemId.get(id)) > 0
  if (layers.length === 0) {
    return <p className="quobrix-keyframe-hint">{translate('editor.layerTree.empty')}</p>
  }
  // `RowBlocks` lays out rows it has not drawn by their rough height. Twelve layers are drawn in
  // full; from the thirteenth on all rows become lazy.
  return (
    <RowBlocks rows={layers} rowHeight={roughRowHeight}>
      {(item) => (
        <MotionRow
          key={item.id}
          item={item}
          itemKeyframes={keyframesByItemId.get(item.id)}
          filter={filter}
          isUnfolded={isUnfolded(item)}
          expandedGroups={expandedGroups[item.id]}
          isLocked={trackById.get(item.trackId)?.locked ?? false}
          isLazy={layers.length > LAZY_FROM_LAYERS}
        />
      )}
    </RowBlocks>
  )
}

/** As they cover each other, the top one first. */
function topDown(items: readonly TimelineItem[], tracks: readonly Track[]): TimelineItem[] {
  const orders = new Map(resolveTracks(tracks).map(({ id, order }) => [id, order]))
  // An item whose track is not found sorts as if its order were 0, among the top ones.
  const orderOf = ({ trackId }: TimelineItem) => orders.get(trackId) ?? 0
  // Lower orders come first, and on one track the earlier item does. `toSorted` returns a new
  // array, which leaves the one in the store as it was.
  return items.toSorted((a, b) => orderOf(a) - orderOf(b) || a.from - b.from)
}

/** px, from its keys alone, for thousands of rows that nobody sees. */
function roughRowHeight({ id }: TimelineItem): number {
  // Called outside rendering as well, so it reads the stores directly and uses no hooks.
  const lanes = countKeyedLanes(KeyframesStore.getState().getKeyframesForItem(id))
  const isUnfolded = MotionPanelStore.getState().unfoldedLayers[id] ?? lanes > 0
  // One lane's height for the layer itself, plus its lanes if unfolded, at least one. Two keyed
  // lanes give 90 px, an unfolded layer without keys 60, a folded one 30. Headings, closed groups
  // and the filter are left out, so the drawn height can differ.
  return LANE_HEIGHT_PX * (isUnfolded ? 1 + Math.max(1, lanes) : 1)
}

function countKeyedLanes(itemKeyframes: ItemKeyframes | undefined): number {
  if (!itemKeyframes) return 0
  const { properties, vectorProperties = [], discreteProperties = [] } = itemKeyframes
  // A vector counts as one lane, and a lane whose last key was removed does not count.
  return [...properties, ...vectorProperties, ...discreteProperties].filter(
    ({ keyframes }) => keyframes.length > 0,
  ).length
}

function seek(frame: number): void {
  const { contentFrameMax } = motionScale.store.getState()
  // Held within the content: with a last frame of 99, a press at 120 goes to 99 and one at -5 to
  // 0.
  PlaybackStore.getState().setCurrentFrame(Math.max(0, Math.min(contentFrameMax, frame)))
}

function zoomAboutPlayhead(factor: number): void {
  const { startFrame, endFrame } = motionScale.store.getState()
  const { currentFrame } = PlaybackStore.getState()
  const isSeen = currentFrame >= startFrame && currentFrame <= endFrame
  // With the playhead out of view the middle of the range stays in place, so 20 to 80 zooms about
  // 50 and the view does not jump to the playhead.
  motionScale.zoomFrames(factor, isSeen ? currentFrame : (startFrame + endFrame) / 2)
}
