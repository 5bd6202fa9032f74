import {
  clearActivePreviewTarget,
  hasDecodedFrame,
  hasExactDecodedFrame,
  publishActivePreviewSources,
  setActivePreviewTarget,
} from '@/media/frames/predecoded-frames'
import { requestPreviewDecode, requestPreviewSeek } from '@/media/frames/preview-decodes'
import { requestFilmstripFallback } from './filmstrip-fallback'
import { scrubLookaheadTimes } from './scrub-lookahead'
import type { ShownSource } from './shown-videos'

interface DecodeRequest {
  frame: number
  sources: readonly ShownSource[]
  /** Where the playhead is heading: −1, 0 or 1. */
  direction: number
  colorSpace?: PredefinedColorSpace
  /** Called once the frame has a picture, and again when a better one has come. */
  show(): void
}

/** Decodes what a standing or scrubbed frame needs. Each request outdates the one before. */
export class FrameDecodes {
  private version = 0
  private previousTimes: ReadonlyMap<string, number> = new Map()
  private requestedAt = 0

  async request({ frame, sources, direction, colorSpace: workingColorSpace, show }: DecodeRequest): Promise<void> {
    const version = ++this.version
    const isLatest = () => version === this.version
    publishActivePreviewSources(sources)
    if (hasPictures(sources, hasExactDecodedFrame)) {
      clearActivePreviewTarget()
      show()
    } else setActivePreviewTarget(frame, sources)

    let hasShown = hasPictures(sources, hasExactDecodedFrame)
    const showStandIns = () => {
      if (!isLatest() || hasShown || !hasPictures(sources, hasDecodedFrame)) return
      hasShown = true
      show()
    }
    showStandIns()
    const wasExact = hasPictures(sources, hasExactDecodedFrame)
    const decodes = this.start(sources, direction, workingColorSpace, showStandIns)
    const results = await Promise.all(decodes)
    if (!isLatest() || wasExact) return
    void results
    // Whatever could not be decoded here, the layer's own decoder draws.
    clearActivePreviewTarget()
    show()
  }

  cancel(): void {
    this.version++
    clearActivePreviewTarget()
  }

  private start(
    sources: readonly ShownSource[],
    direction: number,
    workingColorSpace: PredefinedColorSpace | undefined,
    onStandIn: () => void,
  ): Promise<boolean>[] {
    return []
  }
}
