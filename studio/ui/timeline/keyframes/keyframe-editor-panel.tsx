/*
 * Draws the keyframe editor for one clip of the selection, and nothing while its panel is closed.
 * A hook picks the clip and opens its key sheet, which then passes through a layer that defers
 * heavy drawing and ends in a memoized editor with a dopesheet or a graph in the same body. The
 * playhead and the wheel are attached to DOM elements in effects, and the wheel, ruler, playhead
 * and scrollbar share one scale object. Selection, expanded groups, drag previews and the view
 * mode live in stores, so the hotkeys and the toolbar can reach them without props.
 */
import './keyframe-editor-panel.css'
import {
  type MouseEvent,
  memo,
  type RefObject,
  useDeferredValue,
  useEffect,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from 'react'
import type { Point } from '@/base/geometry'
import type { HotkeyCommand } from '@/base/hotkeys'
import { useElement } from '@/base/use-element'
import { useStore } from '@/base/use-store'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { isTrackLocked } from '@/document/core/open-timeline'
import { PlaybackStore } from '@/document/core/playback-store'
import { SelectionStore } from '@/document/core/selection-store'
import { Button } from '@/ui/kit/button'
import { useTranslate } from '@/ui/kit/use-translate'
import { Dopesheet, GroupHeading } from './dopesheet'
import { buildDopesheetGroups, type DopesheetGroup } from './dopesheet-groups'
import { KeyframeEditorModeStore } from './editor-mode'
import { KeyframeEditorStore, KeyPreviewStore, NO_PREVIEW } from './editor-store'
import { EditorToolbar } from './editor-toolbar'
import { followClipLength, keyframeScale } from './editor-view'
import { attachEditorWheel } from './editor-wheel'
import { attachScalePlayhead, FrameRuler } from './frame-ruler'
import { GraphEditor } from './graph-editor'
import { GraphValueStore } from './graph-view'
import { choosePressedKeys } from './key-drag'
import { keyframeIdsOf } from './key-marquee'
import { KeyMenu } from './key-menu'
import { clampFrame } from './key-moves'
import { findKeyMeta, type KeySheet, openKeySheet } from './key-sheet'
import { easyEase } from './key-timing'
import { copySelectedKeyframes, pasteKeyframes } from './keyframe-clipboard'
import { OverviewScrollbar } from './overview-scrollbar'
import { bindHotkeys, usePanelHotkeys } from './panel-hotkeys'
import { PanelResizeHandle } from './panel-resize-handle'
import { proceduralBandsByProperty } from './procedural-bands'
import { PropertyCell } from './property-cell'
import { removeSelectedKeys, selectAllKeys } from './selected-keys'
import { TimingStrip } from './timing-strip'

/** Wherever the person is. */
const EASE_HOTKEYS: Partial<Record<HotkeyCommand, () => void>> = {
  EASY_EASE: () => easyEase('both'),
  EASY_EASE_IN: () => easyEase('in'),
  EASY_EASE_OUT: () => easyEase('out'),
}

/** What these do to clips elsewhere they do to keys while the person works in the editor. */
const KEY_HOTKEYS: Partial<Record<HotkeyCommand, () => void>> = {
  COPY: () => copySelectedKeyframes(),
  // Cutting is a copy with a flag; no separate removal is called here.
  CUT: () => copySelectedKeyframes(true),
  PASTE: pasteKeyframes,
  DELETE: removeSelectedKeys,
  SELECT_ALL: selectAllKeys,
  // The store is read when the key is pressed, so this table can be a constant of the module.
  CLEAR_SELECTION: () => KeyframeEditorStore.getState().selectKeys([]),
}

/** The animation of the selected clip, under the tracks. */
export function KeyframeEditorPanel() {
  // A closed panel leaves the editor unmounted, so its hotkey effects end and no sheet is opened.
  const isOpen = useStore(SelectionStore, (state) => state.editKeyframePanelOpen)
  return isOpen && <OpenEditor />
}

function OpenEditor() {
  const translate = useTranslate()
  const panel = useRef<HTMLElement>(null)
  const sheet = useEditedSheet()
  useKeyframeHotkeys(panel)
  // With a tabIndex of -1 the section can be focused by a click or a script without being a stop
  // for Tab. The sheet is keyed by the clip's id, so choosing another clip mounts it afresh and
  // drops an open menu and any deferred sheet of the last one.
  return (
    <section
      ref={panel}
      className="quobrix-keyframe-editor"
      aria-label={translate('timeline.keyframeEditor.label')}
      tabIndex={-1}
    >
      <PanelResizeHandle />
      {sheet ? (
        <ClipSheet key={sheet.item.id} sheet={sheet} />
      ) : (
        <p className="quobrix-keyframe-hint">{translate('timeline.keyframeEditor.noClip')}</p>
      )}
    </section>
  )
}

/** In a film of more clips the sheet comes a moment after its clip is chosen: both at once would hold the page. */
const MANY_CLIPS = 500
/** Rows of more are drawn a moment after an edit, bit by bit. */
const MANY_KEYS = 2000

function ClipSheet({ sheet }: { sheet: KeySheet }) {
  // The second argument counts only for the first render. With 499 clips it is true and the editor
  // is drawn at once; with 500 it is false, so nothing is drawn until React follows up with a
  // deferred render. Because the sheet is keyed by clip, this happens again for each newly chosen
  // one.
  const isShown = useDeferredValue(true, ItemsStore.getState().items.length < MANY_CLIPS)
  // One row decides: 2001 keys in a single row make the sheet long, while two rows of 1500 do not.
  const isLong = sheet.rows.some(({ keys }) => keys.length > MANY_KEYS)
  // Called for short sheets too, as hooks must run in every render. For a long sheet the urgent
  // render still passes the old object, which the memo below skips, and the new one is drawn in a
  // render that can be interrupted.
  const drawn = useDeferredValue(sheet)
  return isShown && <SheetEditor sheet={isLong ? drawn : sheet} />
}

const SheetEditor = memo(function SheetEditor({ sheet }: { sheet: KeySheet }) {
  const translate = useTranslate()
  const body = useElement<HTMLDivElement>()
  const playhead = useElement<HTMLDivElement>()
  // The key is kept beside the click's place, since the menu acts on the key it was opened on.
  // Null means closed.
  const [menu, setMenu] = useState<{ at: Point; keyframeId: string } | null>(null)
  const isGraph = useStore(KeyframeEditorModeStore, (state) => state.mode === 'graph')
  const keyframedOnly = useStore(KeyframeEditorStore, (state) => state.keyframedOnly)
  const { item, rows } = sheet
  // Worked out before the groups, because a row without keys still counts as animated when it has
  // a band.
  const bands = useMemo(
    () => proceduralBandsByProperty(item.motionModifiers ?? [], item.durationInFrames),
    [item],
  )
  // With the filter on, a row needs at least one key or a band to stay; with it off, all rows are
  // grouped.
  const groups = useMemo(
    () =>
      buildDopesheetGroups(
        rows.filter(({ property, keys }) => !keyframedOnly || keys.length > 0 || bands.has(property)),
      ),
    [rows, keyframedOnly, bands],
  )
  // A layout effect places the playhead before the first paint. The clip's start is passed along
  // because the scale counts frames of the clip, while playback counts those of the timeline.
  useLayoutEffect(() => attachScalePlayhead(playhead.current, keyframeScale, item.from), [item.from])
  // What was dragged stands where it is stored.
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each sheet
  useLayoutEffect(() => KeyPreviewStore.setState(NO_PREVIEW), [sheet])
  // Attached anew when the view changes: only the graph has a value axis, so only there is the
  // wheel given a way to pan values.
  useEffect(() => {
    const { panValues } = GraphValueStore.getState()
    return attachEditorWheel(body.current, keyframeScale, isGraph ? panValues : undefined)
  }, [isGraph])
  // The ruler reports frames of the clip. They are bounded by its length first and shifted
  // afterwards: frame 50 of a clip that starts at 100 seeks to 150.
  const seek = (frame: number) =>
    PlaybackStore.getState().setCurrentFrame(item.from + clampFrame(frame, item.durationInFrames))

  const openMenu = (event: MouseEvent) => {
    // The click may land on something drawn inside the key, so the key itself is looked for among
    // the ancestors.
    const key = (event.target as Element).closest<HTMLElement>('[data-motion-keyframe-id]')
    const keyframeId = key?.dataset.motionKeyframeId
    // Away from keys, and on keys with a discrete value, this returns before the default is
    // prevented, so the browser's own menu appears.
    if (!key || !keyframeId || findKeyMeta(sheet, keyframeId)?.keyframe.discreteValue !== undefined) return
    event.preventDefault()
    // The selection is settled before the menu opens. One drawn mark can stand for several keys,
    // hence a list of ids.
    choosePressedKeys(event, keyframeIdsOf(key))
    setMenu({ at: { x: event.clientX, y: event.clientY }, keyframeId })
  }
  // On a locked track the whole sheet becomes inert, which takes clicks and focus from everything
  // in it, and a hint says why.
  const isLocked = isTrackLocked(item.trackId)
  return (
    <div className="quobrix-keyframe-sheet" inert={isLocked}>
      <EditorToolbar sheet={sheet} />
      <section
        className="quobrix-keyframe-body"
        aria-label={translate('timeline.keyframeEditor.keys')}
        ref={body}
        onContextMenu={openMenu}
      >
        <div className="quobrix-keyframe-corner" />
        <FrameRuler scale={keyframeScale} onSeek={seek}>
          <TimingStrip sheet={sheet} />
        </FrameRuler>
        {isGraph ? (
          <>
            <PropertyList sheet={sheet} groups={groups} />
            <GraphEditor sheet={sheet} />
          </>
        ) : (
          <Dopesheet item={item} groups={groups} bands={bands} />
        )}
        {isLocked && <p className="quobrix-keyframe-hint">{translate('editor.inspector.locked')}</p>}
        {groups.length === 0 && (
          <div className="quobrix-keyframe-hint" data-empty="">
            {translate('timeline.keyframeEditor.noKeys')}
            <Button
              variant="outline"
              size="xs"
              onClick={() => KeyframeEditorStore.setState({ keyframedOnly: false })}
            >
              {translate('timeline.keyframeEditor.showAll')}
            </Button>
          </div>
        )}
        <div className="quobrix-keyframe-playhead" aria-hidden="true">
          <div ref={playhead} />
        </div>
        <div className="quobrix-keyframe-corner" />
        <OverviewScrollbar scale={keyframeScale} />
      </section>
      <KeyMenu sheet={sheet} request={menu} onClose={() => setMenu(null)} />
    </div>
  )
})

/** The rows' names and values beside the graph. */
function PropertyList({ sheet, groups }: { sheet: KeySheet; groups: readonly DopesheetGroup[] }) {
  const expandedGroups = useStore(KeyframeEditorStore, (state) => state.expandedGroups)
  return (
    <div className="quobrix-keyframe-list">
      {groups.map((group) => {
        // A group without an entry counts as expanded; only a stored false folds it.
        const isExpanded = expandedGroups[group.id] ?? true
        return (
          <div key={group.id}>
            <GroupHeading group={group} isExpanded={isExpanded} />
            {isExpanded &&
              group.rows.map((row) => <PropertyCell key={row.property} item={sheet.item} row={row} />)}
          </div>
        )
      })}
    </div>
  )
}

function useKeyframeHotkeys(panel: RefObject<HTMLElement | null>): void {
  // Bound for as long as the editor is mounted, whatever has the focus. The returned function
  // releases the keys.
  useEffect(() => bindHotkeys(EASE_HOTKEYS), [])
  usePanelHotkeys(panel, KEY_HOTKEYS)
}

/** Of several selected clips the one that was chosen, else the first with keys. */
function useEditedSheet(): KeySheet | null {
  const selectedIds = useStore(SelectionStore, (state) => state.selectedItemIds)
  const chosenId = useStore(KeyframeEditorStore, (state) => state.chosenItemId)
  const keyframesByItemId = useStore(KeyframesStore, (state) => state.keyframesByItemId)
  const itemById = useStore(ItemsStore, (state) => state.itemById)
  // The order matters. The chosen clip counts only while it is still selected, then comes the
  // first selected one with an entry among the keyframes, then simply the first. With a and b
  // selected and keys on b alone, b is opened, unless a was chosen.
  const itemId =
    selectedIds.find((id) => id === chosenId) ??
    selectedIds.find((id) => keyframesByItemId.has(id)) ??
    selectedIds[0] ??
    ''
  // A selected id may belong to a clip that is gone, hence the check. The memoized editor and the
  // effects go by the identity of this object, so a new one means new work for all of them.
  const sheet = itemById.has(itemId) ? openKeySheet(itemId) : null
  // Runs before paint, so the store and the scale know the clip by the time its sheet is seen.
  useLayoutEffect(() => {
    if (!sheet) return
    const { item, rows } = sheet
    // The first group is left out, so it is never reported as closed, even when none of its rows
    // has a key.
    const [, ...others] = buildDopesheetGroups(rows)
    const closed = others.filter((group) => group.rows.every(({ keys }) => keys.length === 0))
    KeyframeEditorStore.getState().openItem(
      item.id,
      item.durationInFrames,
      closed.map(({ id }) => id),
    )
    // Repeated for each new sheet, since an edit may have changed the clip's length.
    followClipLength(item.durationInFrames)
  }, [sheet])
  return sheet
}
