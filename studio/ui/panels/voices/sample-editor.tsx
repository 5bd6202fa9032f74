/*
 * Shows a voice sample as a waveform with two handles, and lets the person hear the part between
 * them. Positions are shares of the sample, 0 to 1, and are multiplied by the duration where the
 * player needs seconds. While a handle moves, the local `dragged` overrides the `selection` prop;
 * on release the wanted part goes to `onTrim`, and the prop takes over again when that ends.
 */
import { X } from 'lucide'
import * as Range from 'radix-ui/slider'
import { useEffect, useState } from 'react'
import { useElement } from '@/base/use-element'
import type { SoundPeaks } from '@/media/waveform/peaks'
import { IconButton } from '@/ui/kit/button'
import { createIcon } from '@/ui/kit/icon'
import { useTranslate } from '@/ui/kit/use-translate'
import { drawSampleWave, drawTrimOverlay, prepareWaveCanvas, type TrimSelection } from './sample-waveform'
import { SoundControls } from './sound-controls'
import { useSoundPlayer } from './use-sound-player'

const RemoveIcon = createIcon(X, 'RemoveIcon')

/** Steps of the handles, as shares of the sample. */
const STEP = 0.001

/**
 * The whole sound with its decoded peaks, not the part that is kept. `audio.duration` is what
 * turns shares into seconds.
 */
export interface VoiceSample {
  file: File
  audio: SoundPeaks
}

interface SampleEditorProps {
  sample: VoiceSample
  name: string
  help?: string
  selection: TrimSelection
  /** Once a handle is released; ends when `selection` tells what is kept. */
  onTrim(selection: TrimSelection): Promise<void>
  onRemove(): void
}

/** The waveform of a sample, with a handle on each side of what is kept. */
export function SampleEditor({ sample, name, help, selection, onTrim, onRemove }: SampleEditorProps) {
  const translate = useTranslate()
  const { file, audio } = sample
  // In seconds. With 60 s, one step of 0.001 is 0.06 s, which is also the least that the handles
  // can leave between them.
  const { duration } = audio
  const canvas = useElement<HTMLCanvasElement>()
  const [dragged, setDragged] = useState<TrimSelection | null>(null)
  const shown = dragged ?? selection
  const player = useSoundPlayer(file, {
    start: shown.start * duration,
    end: shown.end * duration,
  })
  useEffect(() => {
    const paint = () => {
      const view = prepareWaveCanvas(canvas.current)
      if (!view) return
      drawSampleWave(view, audio, getComputedStyle(canvas.current).color)
      drawTrimOverlay(view, shown)
    }
    // There is no direct call to `paint`: an observer reports once as soon as it starts to
    // observe, which gives the first drawing, and then at each change of size.
    const sizes = new ResizeObserver(paint)
    sizes.observe(canvas.current)
    return () => sizes.disconnect()
  }, [audio, shown])
  const trim = async (wanted: TrimSelection) => {
    setDragged(wanted)
    await onTrim(wanted)
    // Compares by identity, so that a drag begun while the cut was being made isn't thrown away.
    // If the caller kept something else than what was wanted, the handles now jump to that.
    setDragged((latest) => (latest === wanted ? null : latest))
  }
  return (
    <div className="quobrix-voice-sample">
      <header>
        <strong>{name}</strong>
        <IconButton icon={RemoveIcon} label={translate('voiceClone.remove')} onClick={onRemove} />
      </header>
      <Range.Root
        min={0}
        max={1}
        step={STEP}
        minStepsBetweenThumbs={1}
        value={[shown.start, shown.end]}
        onValueChange={([start = 0, end = 1]) => setDragged({ start, end })}
        onValueCommit={([start = 0, end = 1]) => trim({ start, end })}
      >
        <canvas ref={canvas} />
        {player.isPlaying && <i style={{ left: `${(100 * player.position) / duration}%` }} />}
        <Range.Thumb aria-label={translate('voiceClone.trimStart')} />
        <Range.Thumb aria-label={translate('voiceClone.trimEnd')} />
      </Range.Root>
      <footer>
        <SoundControls player={player} duration={duration} variant="secondary" />
      </footer>
      {help && <p>{help}</p>}
    </div>
  )
}
