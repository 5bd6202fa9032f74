export interface FramesRequest {
  src: string
  /** What the page has behind the address, if anything. */
  blob: Blob | null
  /** Ascending in each list; the first list comes first. */
  batches: number[][]
}

export interface ExtractedFrame {
  index: number
  picture: Blob
  bitmap: ImageBitmap
}

export type FramesAnswer = { frame: ExtractedFrame } | { isComplete: true }

/** px of a frame; the picture fits inside. */
export const FRAME_SIZE = { width: 160, height: 90 }
export const PICTURE_FORMAT = { type: 'image/jpeg', quality: 0.75 }
