import { pauseAfterSlice } from '@quobrix/agent-core/event-loop'
import { AudioEffectChain } from '../effects/effect-chain'
import { LEARNING_SECONDS } from '../effects/noise-floor'
import { STRETCH_RUN_UP } from '../effects/time-stretcher'
import { MIX_RATE } from '../mixdown/mix-format'
import { pitchAndTempoOf, sourceSecondAt } from '../mixdown/segment-time'
import type { SoundLine } from '../mixdown/sound-lines'
import type { AudioSegment } from '../mixdown/sound-plan'
import { heardEffects } from '../mixdown/sound-stage'
import type { SoundFiles } from '../mixdown/sound-stream'
import { firstWindow, type LoadWindow } from './source-player'

/** What equalisers settle on and effects learn from, before what they remember. */
const EDGE_SECONDS = LEARNING_SECONDS + 0.2

/** Decodes what a line needs to start at a frame: what its effects hear first, and what then sounds. */
export async function loadStart(
  line: SoundLine,
  frame: number,
  fps: number,
  loadWindow: LoadWindow,
  spareSeconds = 0,
): Promise<void> {
  const [{ stages }] = line.pieces as [AudioSegment]
  const memories = stages.map(({ item }) => new AudioEffectChain(MIX_RATE, heardEffects(item)).memorySeconds)
  const heard = memories.reduce((sum, seconds) => sum + (seconds > 0 ? seconds + EDGE_SECONDS : 0), 0)
  const sounding = line.sources.filter(({ startFrame, endFrame }) => startFrame <= frame && frame < endFrame)
  await Promise.all(
    sounding.map((source) => {
      const second = Math.max(0, sourceSecondAt(source, frame, fps))
      const { start, length } = firstWindow(second, source.speed, !source.isReversed)
      const isStretched = pitchAndTempoOf(source).tempo !== 1
      const runUp = (heard + (isStretched ? STRETCH_RUN_UP / MIX_RATE : 0)) * source.speed
      const before = source.isReversed ? 0 : Math.min(start, runUp)
      const after = source.isReversed ? runUp : 0
      return loadWindow(source, start - before, before + length + after + spareSeconds * source.speed).catch(
        () => {},
      )
    }),
  )
}

/** Sounds as the preview decodes them, for the streams of the mixdown. */
export class WindowFiles implements SoundFiles {
  constructor(private readonly loadWindow: LoadWindow) {}

  async sampleRateOf(): Promise<number> {
    return MIX_RATE
  }

  async read(segment: AudioSegment, first: number, left: Float32Array, right: Float32Array): Promise<void> {
    left.fill(0)
    right.fill(0)
    const from = Math.max(0, first)
    const end = first + left.length
    if (from >= end) return
    // What is made of the sound in between may take long.
    await pauseAfterSlice()
    const window = await this.loadWindow(segment, from / MIX_RATE, (end - from) / MIX_RATE).catch(() => null)
    // A clip may be longer than its sound.
    if (!window) return
    const { buffer, startTime } = window
    const start = Math.round(startTime * MIX_RATE)
    const place = Math.max(from, start)
    const sides = [left, right]
    sides.forEach((side, channel) => {
      const samples = buffer.getChannelData(Math.min(channel, buffer.numberOfChannels - 1))
      side.set(samples.subarray(place - start, Math.max(place, end) - start), place - first)
    })
  }
}
