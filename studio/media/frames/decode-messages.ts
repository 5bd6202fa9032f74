/** What every request to a prewarm worker names. */
interface SourceRequest {
  id: number
  src: string
}

interface PictureOptions {
  colorSpace: PredefinedColorSpace
  /** px of the longer side. */
  maxDimension?: number
}

export type PrewarmRequest =
  | { type: 'warmup' }
  | (SourceRequest & { type: 'register'; blob: Blob })
  /** Ascending. */
  | (SourceRequest & { type: 'preseek'; timestamps: readonly number[]; picture: PictureOptions })
  | (SourceRequest & { type: 'extract_keyframes' })
  /** Ends the request of that id. */
  | (SourceRequest & { type: 'cancel' })

/** A picture and when the source shows it, in seconds. */
export interface DecodedEntry {
  /** As it was asked for. */
  timestamp: number
  start: number
  end: number
  bitmap: ImageBitmap
}

export type PrewarmAnswer =
  | { type: 'preseek_done'; id: number; entries: DecodedEntry[] }
  | { type: 'keyframes_extracted'; src: string; keyframeTimestamps: number[] }
  | { type: 'debug'; step: 'active_extractors'; count: number }
  | { type: 'debug'; step: 'active_init_complete' | 'active_decode_complete'; ms: number }

/** What one layer needs next of its source, in the order of playing. */
export interface EngineLaneRequest {
  lane: string
  src: string
  times: number[]
}

export type EngineRequest =
  | { type: 'register'; src: string; blob: Blob }
  | {
      type: 'plan'
      lanes: EngineLaneRequest[]
      /** No picture needs to be larger. */
      box: { width: number; height: number }
      colorSpace: PredefinedColorSpace
      /** Everything that is on its way is outdated. */
      reset: boolean
    }

export type EngineAnswer =
  | {
      type: 'frame'
      lane: string
      src: string
      timestamp: number
      duration: number
      bitmap: ImageBitmap
      sourceWidth: number
      sourceHeight: number
    }
  | { type: 'unsupported'; src: string; reason: string }
