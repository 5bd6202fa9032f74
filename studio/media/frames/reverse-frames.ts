import type { FrameExtractor, ReverseFrameRequest, ReverseFrames, SourceFrame } from '../records'

interface Run {
  extractor: FrameExtractor
  /** In order of their times. */
  frames: SourceFrame[]
}

const MAX_BYTES = 192 * 1024 * 1024
const MAX_FRAMES = 60
const SLACK_SECONDS = 0.001

/**
 * Pictures for an export of clips that play backwards. A film can only be decoded forwards, from a key frame on: so each
 * time a whole run before the wanted moment is decoded and handed out from its end.
 */
export function openReverseFrames(): ReverseFrames {
  const runs = new Map<string, Run>()

  async function frameAt(request: ReverseFrameRequest, seconds: number): Promise<SourceFrame | null> {
    const { itemId, extractor, sourceFps } = request
    const known = runs.get(itemId)
    const found = known?.extractor === extractor && findFrame(known.frames, seconds)
    if (found) return found
    if (known) closeAll(known.frames)
    const run: Run = { extractor, frames: [] }
    runs.set(itemId, run)
    const first = Math.max(0, seconds - (runLength(extractor, runs.size) - 1) / sourceFps)
    for (let time = first; ; time += 1 / sourceFps) {
      const at = Math.min(time, seconds)
      if (!findFrame(run.frames, at)) {
        const captured = await extractor.captureFrame(at)
        if (captured.success) {
          const { frame, sourceTime, duration } = captured
          run.frames.push({ frame, time: sourceTime, duration })
        }
        if (runs.get(itemId) !== run) {
          closeAll(run.frames)
          return null
        }
      }
      if (time >= seconds) return findFrame(run.frames, seconds) ?? run.frames.at(-1) ?? null
    }
  }

  return {
    getFrame: (request) => frameAt(request, request.sourceTime),
    async getFramePair(request) {
      // The later one first: the run that ends with it holds both.
      const later = await frameAt(request, request.sourceTime + 1 / request.sourceFps)
      const earlier = later && (await frameAt(request, request.sourceTime))
      const isWhole = earlier && runs.get(request.itemId)?.frames.includes(later)
      return isWhole && earlier !== later ? [earlier, later] : null
    },
    dispose() {
      for (const { frames } of runs.values()) closeAll(frames)
      runs.clear()
    },
  }
}

function runLength(extractor: FrameExtractor, runs: number): number {
  const { width, height } = extractor.getDimensions()
  const fitting = Math.floor(MAX_BYTES / runs / Math.max(1, width * height * 4))
  return Math.max(2, Math.min(MAX_FRAMES, fitting))
}

function findFrame(frames: readonly SourceFrame[], seconds: number): SourceFrame | null {
  const shown = frames.findLast(({ time }) => time <= seconds + SLACK_SECONDS)
  return shown && seconds + SLACK_SECONDS < shown.time + shown.duration ? shown : null
}

function closeAll(frames: readonly SourceFrame[]): void {
  for (const { frame } of frames) frame.close()
}
