/*
 * Lays out the timeline's strip in three columns: sequence tabs, readouts and controls.
 * `useToolbarState` measures the strip and its centre through two refs and tells which groups are
 * folded, while `useToolbarCommands` turns the props and stores into one record of commands. Both
 * results go to the buttons here and to the overflow menu, so a control behaves alike in either
 * place. The readouts fill the centre, so a wider one leaves less room at the sides and can fold
 * more groups.
 */
import './timeline-toolbar.css'
import { type MouseEvent, type ReactNode, useEffect, useRef } from 'react'
import { bindHotkey } from '@/base/hotkeys'
import { useStore } from '@/base/use-store'
import { itemEnd } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import { clearInOutPoints } from '@/document/core/marker-commands'
import { MarkersStore } from '@/document/core/markers-store'
import { SelectionStore } from '@/document/core/selection-store'
import { timecodeText } from '@/document/values/timecode'
import type { FrameRange } from '@/editing/records'
import { Button } from '@/ui/kit/button'
import { Separator } from '@/ui/kit/separator'
import { useTranslate } from '@/ui/kit/use-translate'
import { OverflowMenu } from './overflow-menu'
import { SequenceTabs } from './sequence-tabs'
import { ToolMenu } from './tool-menu'
import { ToolbarButton } from './toolbar-button'
import { COMMANDS_BY_GROUP, type ToolbarSettings, useToolbarCommands } from './toolbar-commands'
import { useToolbarState } from './toolbar-state'
import { ZoomControl } from './zoom-control'

export interface TimelineToolbarProps extends ToolbarSettings {
  fps: number
  totalFrames: number
  /**
   * Handed on to the overflow menu. With an in point at 120, no out point and 300 frames in all,
   * it gets start 120 and end 300.
   */
  onAskAboutSpan?(span: FrameRange): void
  /** Beside the sequence tabs. */
  status?: ReactNode
  /** First in the right column. */
  leadingControl?: ReactNode
  /**
   * Sits in an inert slot while the timeline loads, so neither pointer nor keyboard reaches it;
   * `viewMenu` has no such lock here.
   */
  addMenu?: ReactNode
  viewMenu?: ReactNode
  /** The overflow menu's rows about tracks. */
  trackRows: ReactNode
}

interface ReadoutProps {
  fps: number
  totalFrames: number
}

export function TimelineToolbar(props: TimelineToolbarProps) {
  const { fps, totalFrames, zoomHandlers, onToggleMinimized } = props
  const translate = useTranslate()
  // Both elements are rendered unconditionally, because the measuring effect runs for these refs
  // on mount and gives up if either is empty.
  const strip = useRef<HTMLDivElement>(null)
  const center = useRef<HTMLDivElement>(null)
  const { folded, editsLocked } = useToolbarState(strip, center)
  const commands = useToolbarCommands(props)
  // A folded group gives false, which React renders as nothing.
  const buttonsOf = (group: keyof typeof COMMANDS_BY_GROUP) =>
    !folded.has(group) &&
    COMMANDS_BY_GROUP[group].map((name) => {
      // Some commands can be absent: `graph` is false while the keyframe panel is closed, and
      // `minimize` is undefined without a handler to toggle it.
      const command = commands[name]
      return command && <ToolbarButton key={name} {...command} />
    })

  // The return value of `bindHotkey` serves as the cleanup, so a new handler replaces the old
  // binding. A handler that changes on every render is bound anew each time.
  useEffect(
    () => (onToggleMinimized ? bindHotkey('TOGGLE_TIMELINE', () => onToggleMinimized()) : undefined),
    [onToggleMinimized],
  )
  const minimizeFromStrip = ({ target }: MouseEvent) => {
    // `closest` starts at the target and climbs, so a double click on an icon inside a button
    // counts as the button's. Tabs need this as well, since a double click there begins a rename.
    const isControl = (target as Element).closest('button, input, textarea, [role="tab"], [role="slider"]')
    if (!isControl) onToggleMinimized?.()
  }
  return (
    <div
      ref={strip}
      role="toolbar"
      aria-label={translate('timeline.header.controls')}
      className="quobrix-timeline-toolbar"
      onDoubleClick={minimizeFromStrip}
    >
      <div className="quobrix-toolbar-start">
        <SequenceTabs />
        {props.status}
      </div>
      <div className="quobrix-toolbar-center" ref={center}>
        <SpanReadout fps={fps} totalFrames={totalFrames} />
        <SelectionReadout fps={fps} totalFrames={totalFrames} />
      </div>
      <div className="quobrix-toolbar-end">
        {props.leadingControl}
        {!folded.has('tool') && <ToolMenu />}
        {buttonsOf('snap')}
        {buttonsOf('split')}
        {props.addMenu && (
          <div className="quobrix-toolbar-slot" inert={editsLocked}>
            {props.addMenu}
          </div>
        )}
        {props.viewMenu}
        {!folded.has('zoom') && zoomHandlers && (
          <>
            <Separator orientation="vertical" />
            <ZoomControl commands={commands} onZoomTo={zoomHandlers.handleZoomChange} />
          </>
        )}
        <Separator orientation="vertical" />
        {buttonsOf('keyframes')}
        {buttonsOf('minimize')}
        <OverflowMenu
          folded={folded}
          editsLocked={editsLocked}
          totalFrames={totalFrames}
          commands={commands}
          onAskAboutSpan={props.onAskAboutSpan}
          trackRows={props.trackRows}
        />
      </div>
    </div>
  )
}

/** The time between the in and out points; a press clears them. */
function SpanReadout({ fps, totalFrames }: ReadoutProps) {
  const translate = useTranslate()
  const { inPoint, outPoint } = useStore(MarkersStore, (state) => state)
  if (inPoint === null && outPoint === null) return null
  // A point that is not set falls back to the edge of the timeline: 0 for the in point, the total
  // length for the out point.
  const [start, end] = [inPoint ?? 0, outPoint ?? totalFrames]
  return (
    <Button
      variant="ghost"
      size="xs"
      className="quobrix-timeline-readout"
      data-tooltip={translate('hotkeys.commands.CLEAR_IN_OUT')}
      onClick={clearInOutPoints}
    >
      {`[ ${timecodeText(start, fps)} – ${timecodeText(end, fps)} ]`}
    </Button>
  )
}

/** How long the selected clips last together; linked ones count as one. */
function SelectionReadout({ fps, totalFrames }: ReadoutProps) {
  const translate = useTranslate()
  const selectedIds = useStore(SelectionStore, (state) => state.selectedItemIds)
  const itemById = useStore(ItemsStore, (state) => state.itemById)
  const groups = new Set<string>()
  // Both bounds start at the opposite extreme, so the first clip found replaces them.
  let start = totalFrames
  let end = 0
  for (const id of selectedIds) {
    const item = itemById.get(id)
    // The selection may name an id that the items store does not hold.
    if (!item) continue
    groups.add(item.linkedGroupId ?? id)
    start = Math.min(start, item.from)
    end = Math.max(end, itemEnd(item))
  }
  // Counts groups, not ids: a video clip linked to its sound is one, and shows no readout by
  // itself.
  if (groups.size < 2) return null
  const count = translate('editor.propertiesSidebar.clipsSelected', { count: groups.size })
  return (
    <output className="quobrix-timeline-readout">{`${count} · ${timecodeText(end - start, fps)}`}</output>
  )
}
