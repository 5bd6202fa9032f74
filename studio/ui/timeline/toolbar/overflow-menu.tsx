/*
 * Builds the toolbar's "more" menu, which takes in the commands of folded toolbar groups and adds
 * rows for the in and out points, markers, tracks and clearing the timeline. The caller decides
 * what is folded and supplies the commands, while the span and marker rows read their stores
 * themselves. Clearing takes two steps: its row only sets a flag in the menu component, and that
 * flag opens a confirmation dialog beside the menu.
 */
import {
  ChevronLeft,
  ChevronRight,
  Crop,
  Ellipsis,
  Flag,
  MessageCircleQuestion,
  PencilLine,
  Trash2,
} from 'lucide'
import { type ReactNode, useState } from 'react'
import { entriesOf } from '@/base/entries-of'
import { useStore } from '@/base/use-store'
import { ItemsStore } from '@/document/core/items-store'
import { clearInOutPoints, setInPoint, setOutPoint } from '@/document/core/marker-commands'
import { MarkersStore } from '@/document/core/markers-store'
import { PlaybackStore } from '@/document/core/playback-store'
import { SelectionStore } from '@/document/core/selection-store'
import { markerHotkeys } from '@/editing/interaction/timeline-keys'
import type { FrameRange } from '@/editing/records'
import {
  openComposition2D,
  trimCompositionToActiveRegion,
  trimmableRegion,
} from '@/editing/structure/composition-trim'
import { IconButton } from '@/ui/kit/button'
import { ButtonMenu, DropdownMenuSeparator } from '@/ui/kit/dropdown-menu'
import { createIcon } from '@/ui/kit/icon'
import { useTranslate } from '@/ui/kit/use-translate'
import { MarkerPanelStore } from '../markers/marker-panel-store'
import { MenuRow } from '../menu-row'
import { ClearTimelineDialog, canClearTimeline } from './clear-timeline-dialog'
import { ToolRows } from './tool-menu'
import { COMMANDS_BY_GROUP, type ToolbarCommand, type ToolbarCommands } from './toolbar-commands'
import type { ToolbarGroup } from './toolbar-folding'

const MoreIcon = createIcon(Ellipsis, 'MoreIcon')
const AskIcon = createIcon(MessageCircleQuestion, 'AskIcon')
const MarkerIcon = createIcon(Flag, 'MarkerIcon')
const PreviousIcon = createIcon(ChevronLeft, 'PreviousIcon')
const NextIcon = createIcon(ChevronRight, 'NextIcon')
const EditIcon = createIcon(PencilLine, 'EditIcon')
const TrimIcon = createIcon(Crop, 'TrimIcon')
const ClearIcon = createIcon(Trash2, 'ClearIcon')

export interface OverflowMenuProps {
  /**
   * Groups that have no room in the toolbar now; their commands appear at the top of this menu
   * instead.
   */
  folded: ReadonlySet<ToolbarGroup>
  editsLocked: boolean
  /**
   * Stands in for the out point when a span is asked about and no out point is set.
   */
  totalFrames: number
  commands: ToolbarCommands
  /**
   * Without this callback the row for asking about the span is left out, not disabled.
   */
  onAskAboutSpan?(span: FrameRange): void
  /** The rows about tracks. */
  trackRows: ReactNode
}

export function OverflowMenu(props: OverflowMenuProps) {
  const translate = useTranslate()
  // Kept here and not in the row, because the dialog is a sibling of the menu. It can stay open
  // when the menu's content goes away after a choice.
  const [isClearing, setClearing] = useState(false)
  return (
    <>
      <ButtonMenu
        button={<IconButton icon={MoreIcon} label={translate('timeline.header.more')} />}
        className="quobrix-timeline-overflow"
        side="top"
        align="end"
        sideOffset={8}
      >
        <FoldedRows {...props} />
        {props.folded.size > 0 && <DropdownMenuSeparator />}
        <SpanRows {...props} />
        <DropdownMenuSeparator />
        <MarkerRows />
        <DropdownMenuSeparator />
        {props.trackRows}
        <DropdownMenuSeparator />
        <ClearTimelineRow editsLocked={props.editsLocked} onSelect={() => setClearing(true)} />
      </ButtonMenu>
      <ClearTimelineDialog open={isClearing} onOpenChange={setClearing} />
    </>
  )
}

/**
 * The tool group has rows of its own; the other groups are looked up in COMMANDS_BY_GROUP and keep
 * the order given there.
 */
function FoldedRows({ folded, commands }: OverflowMenuProps) {
  return (
    <>
      {folded.has('tool') && <ToolRows />}
      {entriesOf(COMMANDS_BY_GROUP).map(
        ([group, names]) =>
          folded.has(group) &&
          names.map((name) => {
            // A command can be false or undefined, and then it gets no row. For the others the
            // toolbar's own fields are spread into the row and `onClick` serves as `onSelect`, so
            // button and row do the same.
            const command: ToolbarCommand | false | undefined = commands[name]
            return command && <MenuRow key={name} {...command} onSelect={command.onClick} />
          }),
      )}
    </>
  )
}

function SpanRows({ totalFrames, onAskAboutSpan }: OverflowMenuProps) {
  const translate = useTranslate()
  const { inPoint, outPoint } = useStore(MarkersStore, (state) => state)
  // One point is enough for a span, and the missing one is filled in when asking. With an in point
  // of 120, no out point and 900 frames, the assistant gets 120 to 900; with just an out point of
  // 300 it gets 0 to 300. The test is against null because frame 0 is a valid point.
  const hasSpan = inPoint !== null || outPoint !== null
  // A function, so the frame is read when a row is chosen. Subscribing instead would render the
  // rows again as the playhead moves.
  const currentFrame = () => PlaybackStore.getState().currentFrame
  return (
    <>
      <MenuRow sign="[" hotkey="MARK_IN" onSelect={() => setInPoint(currentFrame())} />
      <MenuRow sign="]" hotkey="MARK_OUT" onSelect={() => setOutPoint(currentFrame())} />
      <MenuRow sign=" " hotkey="CLEAR_IN_OUT" disabled={!hasSpan} onSelect={clearInOutPoints} />
      {openComposition2D() && (
        <MenuRow
          icon={TrimIcon}
          label={translate('timeline.header.trimComposition')}
          disabled={!trimmableRegion()}
          onSelect={trimCompositionToActiveRegion}
        />
      )}
      {onAskAboutSpan && (
        <MenuRow
          icon={AskIcon}
          label={translate('timeline.header.askAboutSpan')}
          disabled={!hasSpan}
          onSelect={() => onAskAboutSpan({ start: inPoint ?? 0, end: outPoint ?? totalFrames })}
        />
      )}
    </>
  )
}

/**
 * Off while edits are locked, inside a composition, or when the timeline has no items.
 * `canClearTimeline` reads the stores at render time and does not subscribe to them.
 */
function ClearTimelineRow({ editsLocked, onSelect }: { editsLocked: boolean; onSelect(): void }) {
  const translate = useTranslate()
  return (
    <MenuRow
      icon={ClearIcon}
      label={translate('timeline.clear.menu')}
      variant="destructive"
      disabled={editsLocked || !canClearTimeline()}
      onSelect={onSelect}
    />
  )
}

function MarkerRows() {
  const translate = useTranslate()
  const markerCount = useStore(MarkersStore, (state) => state.markers.length)
  const selectedMarkerId = useStore(SelectionStore, (state) => state.selectedMarkerId)
  // Selects a boolean instead of the items, so the value stays the same while clips are edited and
  // changes when the first one arrives or the last one goes.
  const isEmpty = useStore(ItemsStore, (state) => state.items.length === 0)
  // Makes a handler that runs the entry of `markerHotkeys` with that name, so row and key share
  // one implementation. The entry is looked up on selection, and a missing one does nothing.
  const run = (command: keyof typeof markerHotkeys) => () => markerHotkeys[command]?.run()
  return (
    <>
      <MenuRow icon={MarkerIcon} hotkey="ADD_MARKER" onSelect={run('ADD_MARKER')} />
      <MenuRow sign=" " hotkey="ADD_CLIP_MARKER" disabled={isEmpty} onSelect={run('ADD_CLIP_MARKER')} />
      <MenuRow
        icon={PreviousIcon}
        hotkey="PREVIOUS_MARKER"
        disabled={markerCount === 0}
        onSelect={run('PREVIOUS_MARKER')}
      />
      <MenuRow
        icon={NextIcon}
        hotkey="NEXT_MARKER"
        disabled={markerCount === 0}
        onSelect={run('NEXT_MARKER')}
      />
      <MenuRow
        icon={EditIcon}
        label={translate('timeline.markers.edit')}
        disabled={selectedMarkerId === null}
        onSelect={() => MarkerPanelStore.setState({ isOpen: true })}
      />
    </>
  )
}
