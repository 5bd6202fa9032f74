/*
 * Runs vision jobs through the desktop bridge and waits for their results. A job answers only with
 * its status; the reading itself is fetched from storage, before the start, where it saves the
 * work, and again once the job is done. While a job runs its status is asked for at a fixed
 * interval.
 */
import type { VisionJobStatus } from '@quobrix/desktop-bridge/bridge'
import { getDesktopBridge } from '@/base/desktop-bridge'
import { newReason, reasonOf, TextError } from '@/base/text-error'
import type { VisionJob } from '@/document/records'
import type { VisionReading } from '@/storage/workspace/vision-format'
import { readVisionReading } from './stored-results'

const POLL_EVERY_MS = 250

export const APPLE_VISION_MISSING = newReason('errors.macOnly')

export function startAppleVisionJob(job: VisionJob): Promise<VisionJobStatus> {
  return appleVision().startJob(job)
}

export function appleVisionJobStatus(key: string): Promise<VisionJobStatus> {
  return appleVision().jobStatus(key)
}

export function cancelAppleVisionJob(key: string): Promise<void> {
  return appleVision().cancelJob(key)
}

/** The stored result; without one the job runs first. */
export async function awaitAppleVisionResult(
  job: VisionJob,
  signal?: AbortSignal,
): Promise<VisionReading | null> {
  const stored = await readVisionReading(job)
  if (stored) return stored
  let status = await startAppleVisionJob(job)
  while (status.state === 'running') {
    await new Promise((resolve) => setTimeout(resolve, POLL_EVERY_MS))
    // Looked at after each wait, so a stop takes effect within about 250 ms; the job is cancelled
    // before the caller hears of it.
    if (signal?.aborted) {
      await cancelAppleVisionJob(job.key)
      throw signal.reason
    }
    status = await appleVisionJobStatus(job.key)
  }
  const subject = job.job.op === 'still' ? 'the picture' : 'this clip'
  const unread = (message: string) => new TextError(reasonOf(message, 'errors.visionFailed'))
  if (status.state !== 'done') throw unread(status.error || `Apple Vision could not read ${subject}.`)
  const reading = await readVisionReading(job)
  if (!reading) throw unread(`Apple Vision wrote no reading of ${subject}.`)
  return reading
}

/**
 * Looks for the bridge at each call. Without one it throws at once, so the three functions above
 * throw instead of answering a rejected promise.
 */
function appleVision() {
  const vision = getDesktopBridge()?.vision
  if (!vision) throw new TextError(APPLE_VISION_MISSING)
  return vision
}
