/*
 * Lays out the timeline as a toolbar, then the track area and keyframe editor, then a set of
 * dialogs. The panel reads the frame rate and the length from their stores and passes them to the
 * toolbar together with its own props. Minimizing takes the tracks and the keyframe editor out of
 * the tree, while the toolbar, the dialogs and the hotkey hook stay, so what menus and keys open
 * has a mounted dialog in both states.
 */
import { type ReactNode, useMemo } from 'react'
import { useStore } from '@/base/use-store'
import { ItemsStore } from '@/document/core/items-store'
import { activeTimelineEnd } from '@/document/core/open-timeline'
import { useTimelineStore } from '@/document/core/timeline-store'
import type { FrameRange } from '@/editing/records'
import { EmbeddedSubtitlePicker } from '@/ui/panels/media/embedded-subtitle-picker'
import { SaveAnimationPresetDialog } from '@/ui/panels/presets/save-animation-preset-dialog'
import { SpeechDialog } from '@/ui/panels/speech/speech-dialog'
import { TranscriptionDialog } from '@/ui/panels/speech/transcription-dialog'
import { VoiceRecorder } from '@/ui/panels/speech/voice-recorder'
import { TransitionDialog } from '@/ui/panels/transition/transition-dialog'
import { CompoundDialog } from './clips/compound-dialog'
import { ReverseDialog } from './clips/reverse-dialog'
import { SpeechRemovalDialog } from './clips/speech-removal-dialog'
import { KeyframeEditorPanel } from './keyframes/keyframe-editor-panel'
import { TrackArea } from './track-area'
import './timeline-panel.css'
import { CompositionPath } from './toolbar/composition-path'
import { TimelineToolbar } from './toolbar/timeline-toolbar'
import { TimelineTrackRows } from './tracks/track-menu'
import { useTimelineHotkeys, zoomHandlers } from './use-timeline-hotkeys'

export interface TimelinePanelProps {
  /** Only the toolbar shows. */
  isMinimized?: boolean
  onToggleMinimized?(): void
  /** Hands the span between the in and out points to the assistant. */
  onAskAboutSpan?(span: FrameRange): void
  /** Controls of the editor frame in the toolbar. */
  leadingControl?: ReactNode
  addMenu?: ReactNode
  viewMenu?: ReactNode
}

/**
 * `isMinimized` is taken out of the props because the panel itself branches on it; the rest goes
 * to the toolbar unchanged, so a new toolbar prop in TimelinePanelProps needs no wiring here.
 */
export function TimelinePanel({ isMinimized = false, ...toolbar }: TimelinePanelProps) {
  const fps = useStore(useTimelineStore, (state) => state.fps)
  const totalFrames = useStore(ItemsStore, activeTimelineEnd)
  // Both elements keep their identity between renders. React can then skip their subtrees when a
  // new frame count or rate renders the toolbar again.
  const status = useMemo(() => <CompositionPath />, [])
  const trackRows = useMemo(() => <TimelineTrackRows />, [])
  // Called without a condition, as React requires of hooks, so it also runs while the panel is
  // minimized.
  useTimelineHotkeys()
  return (
    <section className="quobrix-timeline" data-minimized={isMinimized}>
      <TimelineToolbar
        fps={fps}
        totalFrames={totalFrames}
        zoomHandlers={zoomHandlers}
        isMinimized={isMinimized}
        status={status}
        trackRows={trackRows}
        {...toolbar}
      />
      {!isMinimized && <TrackArea />}
      {!isMinimized && <KeyframeEditorPanel />}
      <TimelineDialogs />
    </section>
  )
}

/** What menus and keys of the timeline open. */
export function TimelineDialogs() {
  return (
    <>
      <ReverseDialog />
      <CompoundDialog />
      <SpeechRemovalDialog />
      <TranscriptionDialog />
      <VoiceRecorder />
      <SpeechDialog />
      <TransitionDialog />
      <SaveAnimationPresetDialog />
      <EmbeddedSubtitlePicker />
    </>
  )
}
