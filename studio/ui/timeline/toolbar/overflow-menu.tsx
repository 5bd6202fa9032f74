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
import { StudioSettingsStore } from '@/base/settings'
import { useStore } from '@/base/use-store'
import { ItemsStore } from '@/document/core/items-store'
import { clearInOutPoints, setInPoint, setOutPoint } from '@/document/core/marker-commands'
import { MarkersStore } from '@/document/core/markers-store'
import { PlaybackStore } from '@/document/core/playback-store'
import { SelectionStore } from '@/document/core/selection-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import { TimelineZoomStore } from '@/document/core/zoom-store'
import { splitAtPlayhead } from '@/editing/clips/split'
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
import type { ToolbarGroup } from './toolbar-folding'
import {
  GraphIcon,
  KeyframesIcon,
  LinkedIcon,
  MinimizeIcon,
  SnapIcon,
  SplitIcon,
  toggleGraphMode,
  toggleKeyframeEditor,
  toggleLinkedSelection,
  useToolbarLabels,
} from './toolbar-state'
import { type ZoomHandlers, ZoomInIcon, ZoomOutIcon, ZoomToFitIcon } from './zoom-control'

const MoreIcon = createIcon(Ellipsis, 'MoreIcon')
const AskIcon = createIcon(MessageCircleQuestion, 'AskIcon')
const MarkerIcon = createIcon(Flag, 'MarkerIcon')
const PreviousIcon = createIcon(ChevronLeft, 'PreviousIcon')
const NextIcon = createIcon(ChevronRight, 'NextIcon')
const EditIcon = createIcon(PencilLine, 'EditIcon')
const TrimIcon = createIcon(Crop, 'TrimIcon')
const ClearIcon = createIcon(Trash2, 'ClearIcon')

export interface OverflowMenuProps {
  folded: ReadonlySet<ToolbarGroup>
  editsLocked: boolean
  totalFrames: number
  zoomHandlers?: ZoomHandlers
  isMinimized: boolean
  onToggleMinimized?(): void
  onAskAboutSpan?(span: FrameRange): void
  /** The rows about tracks. */
  trackRows: ReactNode
}

export function OverflowMenu(props: OverflowMenuProps) {
  const translate = useTranslate()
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

function FoldedRows({
  folded,
  editsLocked,
  zoomHandlers,
  isMinimized,
  onToggleMinimized,
}: OverflowMenuProps) {
  const translate = useTranslate()
  const labels = useToolbarLabels(isMinimized)
  const isSnapping = useStore(useTimelineStore, (state) => state.snapEnabled)
  const isLinked = useStore(StudioSettingsStore, (state) => state.linkedSelectionEnabled)
  const areKeyframesOpen = useStore(SelectionStore, (state) => state.editKeyframePanelOpen)
  const { zoomIn, zoomOut } = TimelineZoomStore.getState()
  return (
    <>
      {folded.has('tool') && <ToolRows />}
      {folded.has('snap') && (
        <>
          <MenuRow
            icon={SnapIcon}
            label={labels.snapping}
            hotkey="TOGGLE_SNAP"
            isChecked={isSnapping}
            onSelect={useTimelineStore.getState().toggleSnap}
          />
          <MenuRow
            icon={LinkedIcon}
            label={labels.linked}
            isChecked={isLinked}
            onSelect={toggleLinkedSelection}
          />
        </>
      )}
      {folded.has('split') && (
        <MenuRow icon={SplitIcon} label={labels.split} disabled={editsLocked} onSelect={splitAtPlayhead} />
      )}
      {folded.has('zoom') && (
        <>
          <MenuRow
            icon={ZoomInIcon}
            label={translate('timeline.header.zoomIn')}
            onSelect={zoomHandlers?.handleZoomIn ?? zoomIn}
          />
          <MenuRow
            icon={ZoomOutIcon}
            label={translate('timeline.header.zoomOut')}
            onSelect={zoomHandlers?.handleZoomOut ?? zoomOut}
          />
          <MenuRow
            icon={ZoomToFitIcon}
            label={translate('timeline.header.zoomToFit')}
            disabled={!zoomHandlers}
            onSelect={() => zoomHandlers?.handleZoomToFit()}
          />
        </>
      )}
      {folded.has('keyframes') && (
        <>
          <MenuRow icon={KeyframesIcon} label={labels.keyframes} onSelect={toggleKeyframeEditor} />
          {areKeyframesOpen && <MenuRow icon={GraphIcon} label={labels.graph} onSelect={toggleGraphMode} />}
        </>
      )}
      {folded.has('minimize') && onToggleMinimized && (
        <MenuRow
          icon={MinimizeIcon}
          label={labels.minimize}
          hotkey="TOGGLE_TIMELINE"
          onSelect={onToggleMinimized}
        />
      )}
    </>
  )
}

function SpanRows({ totalFrames, onAskAboutSpan }: OverflowMenuProps) {
  const translate = useTranslate()
  const { inPoint, outPoint } = useStore(MarkersStore, (state) => state)
  const hasSpan = inPoint !== null || outPoint !== null
  const currentFrame = () => PlaybackStore.getState().currentFrame
  return (
    <>
      <MenuRow
        sign="["
        label={translate('timeline.header.setInPoint')}
        hotkey="MARK_IN"
        onSelect={() => setInPoint(currentFrame())}
      />
      <MenuRow
        sign="]"
        label={translate('timeline.header.setOutPoint')}
        hotkey="MARK_OUT"
        onSelect={() => setOutPoint(currentFrame())}
      />
      <MenuRow
        sign=" "
        label={translate('timeline.header.clearInOutPoints')}
        hotkey="CLEAR_IN_OUT"
        disabled={!hasSpan}
        onSelect={clearInOutPoints}
      />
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
  const isEmpty = useStore(ItemsStore, (state) => state.items.length === 0)
  const run = (command: keyof typeof markerHotkeys) => () => markerHotkeys[command]?.run()
  return (
    <>
      <MenuRow
        icon={MarkerIcon}
        label={translate('timeline.markers.add')}
        hotkey="ADD_MARKER"
        onSelect={run('ADD_MARKER')}
      />
      <MenuRow
        sign=" "
        label={translate('timeline.markers.addOnClip')}
        hotkey="ADD_CLIP_MARKER"
        disabled={isEmpty}
        onSelect={run('ADD_CLIP_MARKER')}
      />
      <MenuRow
        icon={PreviousIcon}
        label={translate('timeline.markers.previous')}
        hotkey="PREVIOUS_MARKER"
        disabled={markerCount === 0}
        onSelect={run('PREVIOUS_MARKER')}
      />
      <MenuRow
        icon={NextIcon}
        label={translate('timeline.markers.next')}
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
