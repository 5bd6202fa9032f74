/*
 * Plays a finished speech from its blob, with a slider that seeks while it is dragged as well as
 * on release.
 */
import type { SpeechFile } from '@/local-ai/voice-clone/records'
import { Slider } from '@/ui/kit/slider'
import { SoundControls } from '../voices/sound-controls'
import { useSoundPlayer } from '../voices/use-sound-player'

/** To be heard before it goes onto the timeline. */
export function SpeechPreview({ speech }: { speech: SpeechFile }) {
  const { blob, duration } = speech
  // The range spans the whole speech in seconds, so player and slider share one scale: half a
  // second gives 50 steps of 0.01.
  const player = useSoundPlayer(blob, { start: 0, end: duration })
  return (
    <div className="quobrix-speech-preview">
      <SoundControls player={player} duration={duration} variant="outline">
        <Slider
          label={speech.file.name}
          min={0}
          max={duration}
          step={0.01}
          value={player.position}
          onLiveChange={player.seek}
          onCommit={player.seek}
        />
      </SoundControls>
    </div>
  )
}
