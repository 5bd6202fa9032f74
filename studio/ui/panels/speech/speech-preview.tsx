import { Pause, Play } from 'lucide'
import type { SpeechFile } from '@/local-ai/voice-clone/records'
import { IconButton } from '@/ui/kit/button'
import { createIcon } from '@/ui/kit/icon'
import { formatDecimals } from '@/ui/kit/number-text'
import { Slider } from '@/ui/kit/slider'
import { useTranslate } from '@/ui/kit/use-translate'
import { useSoundPlayer } from '../voices/use-sound-player'

const PlayIcon = createIcon(Play, 'PlayIcon')
const PauseIcon = createIcon(Pause, 'PauseIcon')

/** To be heard before it goes onto the timeline. */
export function SpeechPreview({ speech }: { speech: SpeechFile }) {
  const translate = useTranslate()
  const { blob, duration } = speech
  const { isPlaying, position, toggle, seek } = useSoundPlayer(blob, { start: 0, end: duration })
  return (
    <div className="quobrix-speech-preview">
      <IconButton
        icon={isPlaying ? PauseIcon : PlayIcon}
        variant="outline"
        size="icon-sm"
        label={translate(`voiceClone.${isPlaying ? 'pause' : 'play'}`)}
        onClick={toggle}
      />
      <Slider
        label={speech.file.name}
        min={0}
        max={duration}
        step={0.01}
        value={position}
        onLiveChange={seek}
        onCommit={seek}
      />
      <span>
        {formatDecimals(position, 1)} / {formatDecimals(duration, 1)}s
      </span>
    </div>
  )
}
