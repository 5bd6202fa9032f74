/*
 * A button that plays a sample of a voice and shows whether it is loading, playing or has failed.
 * That state lives in the shared `VoiceSamplePlayer`; the button compares the player's key with
 * its own and looks idle while another sample is on.
 */
import { LoaderCircle, Play, Square } from 'lucide'
import { useEffect } from 'react'
import { useStore } from '@/base/use-store'
import type { Voice } from '@/creation/generation/voices'
import {
  playVoiceSample,
  stopVoiceSample,
  VoiceSamplePlayer,
  voiceSampleKey,
} from '@/creation/planner/voice-samples'
import { Button } from '@/ui/kit/button'
import { createIcon } from '@/ui/kit/icon'
import { useTranslate } from '@/ui/kit/use-translate'

const PlayIcon = createIcon(Play, 'PlayIcon')
const StopIcon = createIcon(Square, 'StopIcon')
const LoadingIcon = createIcon(LoaderCircle, 'LoadingIcon')

/** `language` as the plan writes it; samples are there by language alone. */
export function VoiceSampleButton({ voice, language }: { voice: Voice; language?: string }) {
  const translate = useTranslate()
  // Only the part before the first hyphen counts, in lower case: `pt-BR` becomes `pt`. Without a
  // language it is `en`.
  const spoken = (language ?? 'en').split('-')[0]!.toLowerCase()
  const key = voiceSampleKey(voice.id, spoken)
  const status = useStore(VoiceSamplePlayer, (state) => (state.key === key ? state.status : 'idle'))
  // The cleanup runs when the button goes away or its key changes. It checks the key first, so
  // that it does not stop a sample started by another button.
  useEffect(
    () => () => {
      if (VoiceSamplePlayer.getState().key === key) stopVoiceSample()
    },
    [key],
  )
  const isPlaying = status === 'playing'
  const name = voice.name.replace(/ \(Expressive\)$/, '')
  return (
    <Button
      variant={status === 'failed' ? 'danger' : 'ghost'}
      size="icon-xs"
      aria-label={translate(isPlaying ? 'planner.voice.stop' : 'planner.voice.play', { name })}
      aria-pressed={isPlaying}
      data-tooltip={status === 'failed' ? translate('planner.voice.failed') : undefined}
      onClick={() => void playVoiceSample(voice.id, spoken)}
    >
      {status === 'loading' ? (
        <LoadingIcon className="quobrix-spinning" />
      ) : isPlaying ? (
        <StopIcon />
      ) : (
        <PlayIcon />
      )}
    </Button>
  )
}
