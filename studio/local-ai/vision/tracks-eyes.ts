import type { Point, Size } from '@/base/geometry'
import type { EyeContactRecord, EyeSample, EyeShape } from '@/document/records'
import { landmarkJob } from '@/document/values/landmarks'
import type { FindEyesRequest } from '@/executor/core/ports'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import type { VisionFace, VisionFrame } from '@/storage/workspace/vision-format'
import { awaitAppleVisionResult } from './apple-vision'
import { clipSourceRange, rangeSeconds } from './tracks-range'

type Place = [x: number, y: number]

/** Where the eyes of the largest face are, in each frame that Apple Vision read. */
export async function findEyes({ clip, fps, settings, signal }: FindEyesRequest): Promise<EyeContactRecord> {
  const range = clipSourceRange(clip, fps)
  const { mediaId, sourceFps } = range
  const media = MediaLibraryStore.getState().mediaById[mediaId]
  if (!media?.width || !media.height) throw new Error('The clip’s picture size is not known yet.')
  const job = landmarkJob('faces', mediaId, rangeSeconds(range), sourceFps)
  const reading = await awaitAppleVisionResult(job, signal)
  const samples = (reading?.frames ?? []).map((frame) => eyesOfFrame(frame, media))
  if (!samples.some(({ eyes }) => eyes)) throw new Error('No eyes were found in this clip.')
  return { sourceWidth: media.width, sourceHeight: media.height, samples, ...settings }
}

function eyesOfFrame({ t, faces = [] }: VisionFrame, size: Size): EyeSample {
  const areaOf = ({ box }: VisionFace) => box[2] * box[3]
  const face = faces.toSorted((a, b) => areaOf(b) - areaOf(a))[0]
  const left = eyeShape(face?.leftEye, face?.leftPupil, size)
  const right = eyeShape(face?.rightEye, face?.rightPupil, size)
  return { t, eyes: left && right ? [left, right] : null }
}

/** The outline's longest way gives the width and the lean of the opening. */
function eyeShape(
  outline: readonly Place[] | undefined,
  pupil: Place | undefined,
  { width, height }: Size,
): EyeShape | null {
  if (!outline || outline.length < 4 || !pupil) return null
  const points = outline.map(([x, y]): Point => ({ x: x * width, y: y * height }))
  let [from, to] = [points[0]!, points[1]!]
  for (const one of points) {
    for (const other of points) {
      const isLonger = Math.hypot(other.x - one.x, other.y - one.y) > Math.hypot(to.x - from.x, to.y - from.y)
      if (isLonger && one.x <= other.x) [from, to] = [one, other]
    }
  }
  const angle = Math.atan2(to.y - from.y, to.x - from.x)
  const aside = points.map(({ x, y }) => (y - from.y) * Math.cos(angle) - (x - from.x) * Math.sin(angle))
  const [lowest, highest] = [Math.min(...aside), Math.max(...aside)]
  const middle = (lowest + highest) / 2
  return {
    cx: (from.x + to.x) / 2 - middle * Math.sin(angle),
    cy: (from.y + to.y) / 2 + middle * Math.cos(angle),
    rx: Math.hypot(to.x - from.x, to.y - from.y) / 2,
    ry: (highest - lowest) / 2,
    angle,
    px: pupil[0] * width,
    py: pupil[1] * height,
  }
}
