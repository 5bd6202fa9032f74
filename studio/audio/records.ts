import type { LoudnessTarget } from '@/media/records'

/** What one clip does to the others while it sounds; timeline frames. */
export interface DuckingSpan {
  itemId: string
  trackId: string
  startFrame: number
  endFrame: number
  /** How far the others go down; below 0. */
  duckDb: number
  attackFrames: number
  releaseFrames: number
  /** All tracks when absent. */
  targetTrackIds?: string[]
  /** Where the clip is voiced, in order. */
  spans: [start: number, end: number][]
}

/** Null where nothing could be measured, as in silence. */
export interface LoudnessSummary {
  durationSeconds: number
  integratedLufs: number | null
  loudnessRangeLu: number | null
  truePeakDbtp: number | null
  samplePeakDbfs: number | null
  maxMomentaryLufs: number | null
  maxShortTermLufs: number | null
}

export interface AudioCue {
  time: number
  end?: number
  kind: 'section' | 'drop' | 'build' | 'quiet' | 'silence' | 'tempo' | 'end'
  note?: string
}

export interface SpeechAnalysis {
  ranges: [start: number, end: number][]
  /** Times of low bursts, such as a p close to the microphone. */
  plosives: number[]
  levelSpreadDb: number | null
  noiseFloorDb: number | null
  signalToNoiseDb: number | null
  humDb: number | null
  sibilanceDb: number | null
  summary: string
}

/** What was heard in one sound; times are seconds of the source. */
export interface TrackAnalysisSummary {
  version: 1
  duration: number
  sampleRate: number
  channels: number
  loudness: LoudnessSummary
  /** Seconds between the values of `momentary`, `shortTerm` and `bands`. */
  step: number
  momentary: (number | null)[]
  shortTerm: (number | null)[]
  bands: { low: number[]; 'low-mid': number[]; 'high-mid': number[]; high: number[] }
  onsets: { time: number; strength: number }[]
  accents: { time: number; strength: number }[]
  shifts: { time: number; db: number; fromDb: number }[]
  /** `bpm` is null without a steady beat. */
  tempo: {
    bpm: number | null
    confidence: number
    beatsPerBar: number
    changes: { time: number; bpm: number }[]
  }
  beats: number[]
  downbeats: number[]
  sections: { start: number; end: number; bars: number; levelDb: number }[]
  cues: AudioCue[]
  speech: SpeechAnalysis
  clipping: { share: number; events: number }
  /** Plain sentences. */
  summary: string[]
}

export type MusicStyle = 'launch' | 'corporate' | 'ambient' | 'cinematic'
export type MusicMood = 'low' | 'medium' | 'high'

export interface MusicGenerateRequest {
  type: 'generate'
  style: MusicStyle
  durationSeconds: number
  bpm?: number
  /** Taken with `bpm`, where so many bars fit. */
  bars?: number
  energy?: MusicMood
  ending?: 'ring' | 'button'
  seed?: number
}

interface HeardSound {
  channels: readonly Float32Array[]
  sampleRate: number
}

export interface MusicAnalyseRequest extends HeardSound {
  type: 'analyse'
}

/** Seconds. */
export type SoundSpan = readonly [start: number, end: number]

export interface MixJudgeRequest extends HeardSound {
  type: 'judge'
  /** Of effects, which are no clicks. */
  attacks: readonly SoundSpan[]
}

interface SoundSummaryRequest extends HeardSound {
  type: 'summarise'
  options: SoundSummaryOptions
}

export interface SoundSummaryOptions {
  /** Where in its source the sound begins; all times count from there. */
  offsetSeconds?: number
  silenceDb: number
  minSilenceSeconds: number
}

interface MasterRequest extends HeardSound {
  type: 'master'
  target: LoudnessTarget
}

interface WavRequest extends HeardSound {
  type: 'wav'
}

export interface MeasuredWav {
  wav: Blob
  /** As it plays in the mix. */
  loudness: LoudnessSummary
}

export type MusicRequest =
  | MusicGenerateRequest
  | MusicAnalyseRequest
  | MixJudgeRequest
  | SoundSummaryRequest
  | MasterRequest
  | WavRequest

/** Where the beats of a made piece fall; seconds. */
export interface MusicGrid {
  bpm: number
  bars: number
  beats: number[]
  downbeats: number[]
  /** The piece ends on it and rings out. */
  finalHit: number
  sections: { name: string; start: number; end: number }[]
}

export interface MusicResult {
  channels: Float32Array[]
  sampleRate: number
  grid: MusicGrid
}
