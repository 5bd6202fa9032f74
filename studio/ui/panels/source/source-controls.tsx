/*
 * Draws the times, the marks, the transport and the edit buttons of the source monitor. The
 * buttons act on the clock of the surrounding player or call the edits directly, and keep no state
 * of their own. CommandButton looks up the words of a command and passes them to SourceButton,
 * which draws them all. The position follows the clock without React, while the length follows the
 * marks in SourceMonitorStore.
 */
import {
  ArrowDownToLine,
  ArrowLeftToLine,
  ArrowRightToLine,
  BetweenVerticalStart,
  Pause,
  Play,
  SkipBack,
  SkipForward,
} from 'lucide'
import { type HotkeyCommand, hotkeyDisplayText } from '@/base/hotkeys'
import { useElement } from '@/base/use-element'
import { useStore } from '@/base/use-store'
import { ItemsStore } from '@/document/core/items-store'
import { SelectionStore } from '@/document/core/selection-store'
import { timecodeText } from '@/document/values/timecode'
import { useIsPlaying, usePlaybackClock } from '@/render/preview/player-context'
import { insertEdit, overwriteEdit, sourceEditTargets } from '@/render/preview/source-edits'
import { SourceMonitorStore } from '@/render/preview/source-monitor-store'
import type { MediaMetadata } from '@/storage/records'
import { Button } from '@/ui/kit/button'
import { createIcon, type IconComponent } from '@/ui/kit/icon'
import { useTranslate } from '@/ui/kit/use-translate'
import { tooltipWithKeys, useCommandWords } from '@/ui/timeline/hotkey-text'
import { useEachFrame } from './follow-clock'
import type { SourceTiming } from './source-timing'
import {
  goToSourceFrame,
  INSERT_KEY,
  markIn,
  markOut,
  OVERWRITE_KEY,
  toggleSourcePlaying,
} from './source-transport'

const MarkInIcon = createIcon(ArrowLeftToLine, 'MarkInIcon')
const MarkOutIcon = createIcon(ArrowRightToLine, 'MarkOutIcon')
const PreviousFrameIcon = createIcon(SkipBack, 'PreviousFrameIcon')
const PlayIcon = createIcon(Play, 'PlayIcon')
const PauseIcon = createIcon(Pause, 'PauseIcon')
const NextFrameIcon = createIcon(SkipForward, 'NextFrameIcon')
const InsertIcon = createIcon(BetweenVerticalStart, 'InsertIcon')
const OverwriteIcon = createIcon(ArrowDownToLine, 'OverwriteIcon')

/** Marks on the left, the transport in the middle, the way to the timeline on the right. */
export function SourceControls({ media, timing }: { media: MediaMetadata; timing: SourceTiming }) {
  const translate = useTranslate()
  const clock = usePlaybackClock()
  const isPlaying = useIsPlaying()
  // The frame is read from the clock at the click, because the toolbar is not drawn again for each
  // frame and a value from the last drawing would be old.
  const step = (frames: number) => goToSourceFrame(clock, clock.currentFrame + frames)
  // Play and pause are one command, so only the icon changes. Insert and overwrite take their keys
  // from constants instead of a command, so they use SourceButton directly and bring their own
  // label.
  return (
    <>
      <SourceTimes timing={timing} />
      <div className="quobrix-source-controls" role="toolbar" aria-label={translate('player.controls')}>
        <div>
          <CommandButton command="MARK_IN" Icon={MarkInIcon} onClick={() => markIn(clock)} />
          <CommandButton command="MARK_OUT" Icon={MarkOutIcon} onClick={() => markOut(clock)} />
        </div>
        <div>
          <CommandButton command="PREVIOUS_FRAME" Icon={PreviousFrameIcon} onClick={() => step(-1)} />
          <CommandButton
            command="PLAY_PAUSE"
            Icon={isPlaying ? PauseIcon : PlayIcon}
            onClick={() => toggleSourcePlaying(clock)}
          />
          <CommandButton command="NEXT_FRAME" Icon={NextFrameIcon} onClick={() => step(1)} />
        </div>
        <div>
          <TargetTracks media={media} />
          <SourceButton
            label={translate('preview.source.insert')}
            keys={hotkeyDisplayText(INSERT_KEY)}
            Icon={InsertIcon}
            onClick={insertEdit}
          />
          <SourceButton
            label={translate('preview.source.overwrite')}
            keys={hotkeyDisplayText(OVERWRITE_KEY)}
            Icon={OverwriteIcon}
            onClick={overwriteEdit}
          />
        </div>
      </div>
    </>
  )
}

/** Where insert and overwrite put the range. */
function TargetTracks({ media }: { media: MediaMetadata }) {
  // These three are watched only for the redraw, and their values are dropped. Without them the
  // text from sourceEditTargets would stay as it was when items, tracks or the active track
  // change.
  useStore(ItemsStore, ({ items }) => items)
  useStore(ItemsStore, ({ tracks }) => tracks)
  useStore(SelectionStore, ({ activeTrackId }) => activeTrackId)
  return <span className="quobrix-source-target">{sourceEditTargets(media)}</span>
}

/** Where the playhead stands, and how long the clip would be. */
function SourceTimes({ timing: { fps, frames } }: { timing: SourceTiming }) {
  const translate = useTranslate()
  const position = useElement<HTMLOutputElement>()
  const { inPoint, outPoint } = useStore(SourceMonitorStore, (state) => state)
  // A missing mark stands for that end of the medium. Of 240 frames, an in point at 48 alone
  // leaves 192; with an out point at 100 it is 52, so the out point itself is not counted.
  const length = (outPoint ?? frames) - (inPoint ?? 0)
  // Writes straight into the element, so playing does not draw the view again. The output has no
  // children in the markup below, so a redraw by React leaves this text alone.
  useEachFrame((frame) => {
    position.current.textContent = timecodeText(frame, fps)
  })
  // An output is announced by screen readers when it changes. For the position that is turned off,
  // or playing would make them speak without end.
  return (
    <div className="quobrix-source-times">
      <output ref={position} aria-label={translate('player.position')} aria-live="off" />
      <output aria-label={translate('preview.source.range')}>{timecodeText(length, fps)}</output>
    </div>
  )
}

interface CommandButtonProps {
  command: HotkeyCommand
  /**
   * Capitalised because JSX takes a lower-case name for an HTML tag.
   */
  Icon: IconComponent
  onClick(): void
}

/**
 * Label and keys come from the same command, so the button cannot name one action and show the
 * keys of another.
 */
function CommandButton({ command, ...rest }: CommandButtonProps) {
  const { label, keys } = useCommandWords({ hotkey: command })
  return <SourceButton label={label} keys={keys} {...rest} />
}

interface SourceButtonProps extends Omit<CommandButtonProps, 'command'> {
  label: string
  keys: string
}

/**
 * The icon has no text, so the label has to be given as aria-label. The keys stand only in the
 * tooltip.
 */
function SourceButton({ label, keys, Icon, onClick }: SourceButtonProps) {
  return (
    <Button
      variant="ghost"
      size="icon-xs"
      aria-label={label}
      data-tooltip={tooltipWithKeys(label, keys)}
      onClick={onClick}
    >
      <Icon />
    </Button>
  )
}
