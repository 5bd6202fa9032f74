/*
 * Types of the messages between page and interpolation worker: a request starts or cancels a job,
 * replies tell its progress and end, and both ids travel along in either direction.
 */
import type { Reason } from '@quobrix/desktop-bridge/reason'

interface JobIdentity {
  jobId: string
  scopeId: string
}

export type InterpolateRequest = JobIdentity & {
  type: 'interpolate'
  source: Blob
  sourceFps: number
  /** Frames of the copy for each one of the source. */
  factor: number
}

export type InterpolationRequest = InterpolateRequest | (JobIdentity & { type: 'cancel' })

export type InterpolationReply =
  | { type: 'progress'; progress: number; etaSeconds: number | null }
  | { type: 'complete' }
  | { type: 'error'; error: Reason }

export type InterpolationAnswer = JobIdentity & InterpolationReply
