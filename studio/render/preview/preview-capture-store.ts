import type { Reason } from '@quobrix/desktop-bridge/reason'
import { createStore } from '@/base/store'

export interface CaptureOptions {
  /** `image/jpeg` when left out. */
  format?: string
  /** 0 to 1; 0.9 when left out. */
  quality?: number
  /** Only one of them keeps the shape of the picture. */
  width?: number
  height?: number
  /** As large as the composition, whatever the preview draws. */
  fullResolution?: boolean
  /** Drawn anew, with every edit up to now. */
  fresh?: boolean
}

export interface LeftOutLayer {
  itemId: string
  reason: Reason
}

interface PreviewCaptureState {
  /** The frame whose picture is on the screen. */
  displayedFrame: number | null
  /** What that picture lacks. */
  leftOut: readonly LeftOutLayer[]
  /** The functions are null while no preview is mounted, and answer null when there is no picture. */
  captureFrame: ((options?: CaptureOptions) => Promise<Blob | null>) | null
  /** A copy, which is the caller's. */
  captureCanvasSource: (() => Promise<OffscreenCanvas | null>) | null
  captureFrameImageData: (() => Promise<ImageData | null>) | null
}

export const PreviewCaptureStore = createStore<PreviewCaptureState>(() => ({
  displayedFrame: null,
  leftOut: [],
  captureFrame: null,
  captureCanvasSource: null,
  captureFrameImageData: null,
}))
