/*
 * Makes music through two worker requests, one for the samples and one for a WAV of them, and
 * writes the settings into a colon-separated source id. The reader takes such an id apart by
 * position, so both sides must keep the same eight fields in the same order.
 */
import { capitalized } from '@quobrix/agent-core/wording/capitalized'
import type { Attribution } from '@quobrix/desktop-bridge/toolbelt'
import { runMusicWorkerRequest } from '@/audio/music/music'
import type { LoudnessSummary, MusicGenerateRequest, MusicGrid } from '@/audio/records'
import { MUSIC_PROVIDER } from './sound-placement'

const TAG = 'quobrix-music'

const STYLES = ['launch', 'corporate', 'ambient', 'cinematic'] as const
const ENERGIES = ['low', 'medium', 'high'] as const
const ENDINGS = ['ring', 'button'] as const

type MusicSettings = Required<MusicGenerateRequest>

/** Composes a piece and answers its file, with the settings by which it can be made again. */
export async function composeMusic(
  request: Omit<MusicGenerateRequest, 'type'>,
  signal: AbortSignal,
): Promise<{
  file: File
  attribution: Attribution
  duration: number
  loudness: LoudnessSummary
  grid: MusicGrid
}> {
  // These defaults reach only the names and the id. The worker gets the request as it came, so
  // they have to agree with what it does when a setting is left out.
  const { style, energy = 'medium', ending = 'ring', seed = 1, durationSeconds } = request
  const { grid, ...made } = await runMusicWorkerRequest({ type: 'generate', ...request }, signal)
  const duration = made.channels[0]!.length / made.sampleRate
  const { wav, loudness } = await runMusicWorkerRequest({ type: 'wav', ...made }, signal)
  // Rounded for the title and file name only: 12.34 gives 12.3 there, while the id keeps 12.34.
  const length = Math.round(durationSeconds * 10) / 10
  const title = `${capitalized(style)} music, ${length} s`
  const sourceId = [TAG, style, grid.bpm, seed, energy, ending, durationSeconds, grid.bars].join(':')
  return {
    file: new File([wav], `${style}-music-${seed}-${length}s.wav`, { type: wav.type }),
    attribution: { provider: MUSIC_PROVIDER, title, sourceId },
    duration,
    loudness,
    grid,
  }
}

/** The settings of a piece that the studio composed; null for any other music. */
export function readGeneratedMusicId(attribution: Attribution | undefined): MusicSettings | null {
  if (attribution?.provider !== MUSIC_PROVIDER || !attribution.sourceId) return null
  const [tag, style, bpm, seed, energy, ending, durationSeconds, bars] = attribution.sourceId.split(':')
  // An unknown word becomes undefined here and is refused below.
  const known = {
    style: STYLES.find((name) => name === style),
    energy: ENERGIES.find((name) => name === energy),
    ending: ENDINGS.find((name) => name === ending),
  }
  if (tag !== TAG || !known.style || !known.energy || !known.ending) return null
  const numbers = {
    bpm: Number(bpm),
    seed: Number(seed),
    durationSeconds: Number(durationSeconds),
    bars: Number(bars),
  }
  // An id with too few fields is refused here, since Number(undefined) is NaN. A full one such as
  // quobrix-music:launch:120:7:high:button:30:15 gives bpm 120, seed 7, 30 seconds and 15 bars.
  if (!Object.values(numbers).every(Number.isFinite)) return null
  return { type: 'generate', style: known.style, energy: known.energy, ending: known.ending, ...numbers }
}
