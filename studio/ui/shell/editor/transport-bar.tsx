/*
 * Draws the bar with the timecodes, the output level, the play and frame buttons, and the shuttle
 * and zoom controls. The buttons call into transport, whose changes come back through
 * PlaybackStore. React draws the bar again for states that change seldom, such as playing or the
 * rate; the two timecodes subscribe to their stores and write their text straight into the DOM, so
 * a frame going by does not draw the whole bar.
 */
import { Pause, Play, SkipBack, SkipForward } from 'lucide'
import { useEffect, useRef } from 'react'
import { outputLevels } from '@/audio/playback/playback-graph'
import { ScrubGrainStore } from '@/audio/playback/scrub-player'
import type { HotkeyCommand } from '@/base/hotkeys'
import { useStore } from '@/base/use-store'
import { ItemsStore } from '@/document/core/items-store'
import { CompositionNavigationStore } from '@/document/core/navigation-store'
import { activeTimelineEnd } from '@/document/core/open-timeline'
import { PlaybackStore } from '@/document/core/playback-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import { timecodeText } from '@/document/values/timecode'
import { PreviewZoomMenu, ShuttleIndicator } from '@/render/preview/preview-zoom'
import { Button } from '@/ui/kit/button'
import { createIcon, type IconComponent } from '@/ui/kit/icon'
import { useTranslate } from '@/ui/kit/use-translate'
import { useCommandWords } from '@/ui/timeline/hotkey-text'
import { LevelMeter } from '@/ui/timeline/meters/level-meter'
import { isOffPlayhead } from '@/ui/timeline/ruler/hover-line'
import { shownPlayhead } from '@/ui/timeline/ruler/shown-playhead'
import { stepFrames, togglePlaying } from './transport'
import './transport-bar.css'

const PlayIcon = createIcon(Play, 'PlayIcon')
const PauseIcon = createIcon(Pause, 'PauseIcon')
const PreviousFrameIcon = createIcon(SkipBack, 'PreviousFrameIcon')
const NextFrameIcon = createIcon(SkipForward, 'NextFrameIcon')

/** Under the picture: where the playhead stands, and what moves it. */
export function TransportBar() {
  const translate = useTranslate()
  const isPlaying = useStore(PlaybackStore, (state) => state.isPlaying)
  const isHovering = useStore(PlaybackStore, isOffPlayhead)
  const playbackRate = useStore(PlaybackStore, (state) => state.playbackRate)
  return (
    <div className="quobrix-transport" role="toolbar" aria-label={translate('player.controls')}>
      <div>
        <Timecode
          label={translate('player.position')}
          stores={[shownPlayhead, useTimelineStore]}
          readFrame={shownFrame}
          isMarked={isHovering}
        />
        <LevelMeter
          className="quobrix-output-meter"
          label={translate('player.outputLevel')}
          readLevels={outputLevels}
          onOtherSound={ScrubGrainStore.subscribe}
        />
      </div>
      <div>
        <TransportButton command="PREVIOUS_FRAME" Icon={PreviousFrameIcon} onClick={() => stepFrames(-1)} />
        <TransportButton
          command="PLAY_PAUSE"
          Icon={isPlaying ? PauseIcon : PlayIcon}
          onClick={togglePlaying}
        />
        <TransportButton command="NEXT_FRAME" Icon={NextFrameIcon} onClick={() => stepFrames(1)} />
      </div>
      <div>
        <ShuttleIndicator active={isPlaying && playbackRate !== 1} playbackRate={playbackRate} />
        <PreviewZoomMenu />
        <Timecode
          label={translate('player.duration')}
          stores={[ItemsStore, useTimelineStore, CompositionNavigationStore]}
          readFrame={activeTimelineEnd}
        />
      </div>
    </div>
  )
}

interface TransportButtonProps {
  command: HotkeyCommand
  Icon: IconComponent
  onClick(): void
}

function TransportButton({ command, Icon, onClick }: TransportButtonProps) {
  const { label, tooltip } = useCommandWords({ hotkey: command })
  return (
    <Button variant="ghost" size="icon-sm" aria-label={label} data-tooltip={tooltip} onClick={onClick}>
      <Icon />
    </Button>
  )
}

interface TimecodeProps {
  label: string
  /** What the frame depends on. */
  stores: readonly { subscribe(listener: () => void): () => void }[]
  /**
   * Must be the same function at each drawing, as shownFrame is: the effect depends on it, so an
   * inline arrow would end and renew the subscriptions every time.
   */
  readFrame(): number
  /** It is not where the playhead stands. */
  isMarked?: boolean
}

/** Writes itself, as it changes with every frame that plays. */
function Timecode({ label, stores, readFrame, isMarked }: TimecodeProps) {
  const text = useRef<HTMLOutputElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: the stores are the same ones at every drawing.
  useEffect(() => {
    // The frame rate is read at each call, so useTimelineStore belongs in stores as well:
    // otherwise a change of fps would leave the old text standing until another store reports
    // something.
    const write = () => {
      const shown = timecodeText(readFrame(), useTimelineStore.getState().fps)
      // A notification may leave the text as it was, and then the DOM is not touched. React gives
      // the output no children, so a later drawing does not wipe what is written here.
      if (text.current && text.current.textContent !== shown) text.current.textContent = shown
    }
    // The subscriptions tell of later changes only, so the first text has to be written by hand.
    write()
    const ends = stores.map((store) => store.subscribe(write))
    return () => {
      for (const end of ends) end()
    }
  }, [readFrame])
  // An output is a live region by default; switching that off keeps screen readers from speaking
  // at every frame.
  return (
    <output
      ref={text}
      className="quobrix-timecode"
      data-off-playhead={isMarked || undefined}
      aria-label={label}
      aria-live="off"
    />
  )
}

function shownFrame(): number {
  const { previewFrame, currentFrame } = PlaybackStore.getState()
  // The test is for null and not for zero: a previewFrame of 0 wins over a currentFrame of 120,
  // where || would give 120.
  return previewFrame ?? currentFrame
}
