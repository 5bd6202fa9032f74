import { segmentationJobFor } from '@/document/core/segmentation-job'
import type { MotionTrackSample, TimelineItem } from '@/document/records'
import { currentExportMattes } from '@/media/export/mattes'
import { decodeMatteChunk, matteFrameIndex, storedResultId } from '@/storage/workspace/vision-format'
import { matteBounds } from './fill-hole'
import type { ClipSourceRange } from './tracks-range'

/** The box around what a clip's matte cuts out, on each frame that the matte covers. */
export async function trackFromCutOut(
  clip: TimelineItem,
  fps: number,
  { fromFrame, toFrame, sourceFps }: ClipSourceRange,
  { signal, onProgress }: { signal?: AbortSignal; onProgress?(share: number): void },
): Promise<MotionTrackSample[]> {
  const job = segmentationJobFor(clip, fps)
  if (!job) throw new Error('Draw a box around what to track, or cut it out first.')
  const matte = currentExportMattes().subjectMattes.get(storedResultId(job))
  if (!matte) throw new Error('The clip’s cut-out is still being worked out: track it once it shows.')
  const { manifest, chunks } = matte
  const { width, height, chunkFrames } = manifest
  const across = manifest.sourceWidth / width
  const down = manifest.sourceHeight / height
  const first = Math.max(fromFrame, Math.ceil(manifest.start * sourceFps))
  const end = Math.min(toFrame, Math.floor(manifest.end * sourceFps))
  const samples: MotionTrackSample[] = []
  let open: { chunk: number; frames: Uint8Array } | undefined
  for (let frame = first; frame < end; frame++) {
    signal?.throwIfAborted()
    const index = matteFrameIndex(manifest, frame / sourceFps)
    const chunk = Math.floor(index / chunkFrames)
    if (open?.chunk !== chunk) open = { chunk, frames: await decodeMatteChunk(chunks[chunk]!) }
    const start = (index % chunkFrames) * width * height
    const box = matteBounds([open.frames.subarray(start, start + width * height)], manifest)
    if (box) {
      samples.push({
        frame,
        x: (box.x + box.width / 2) * across,
        y: (box.y + box.height / 2) * down,
        width: box.width * across,
        height: box.height * down,
      })
    }
    onProgress?.((frame - first + 1) / Math.max(1, end - first))
  }
  return samples
}
