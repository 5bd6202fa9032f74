import { z } from 'zod'

/** What an avatar video is made of, as its task keeps it in JSON: two requests are the same when these are. */
export const avatarSourceSchema = z.object({
  presenter: z.string(),
  resolution: z.enum(['480p', '720p']),
  portrait: z.union([
    z.object({ actorId: z.string(), image: z.string() }),
    z.object({ assetId: z.string(), type: z.string() }),
  ]),
  speech: z.union([
    z.object({ assetId: z.string(), type: z.string(), seconds: z.number() }),
    z.object({ text: z.string(), voiceId: z.string(), language: z.string() }),
  ]),
})

export type AvatarSource = z.infer<typeof avatarSourceSchema>

/** The data of the task of an avatar video. */
export interface AvatarWork {
  /** An `AvatarSource`. */
  source: string
  /** The avatar service's, once the work was sent. */
  generationId?: string
  /** Once it has rendered. */
  videoUrl?: string
  /** Once it is in Assets. */
  mediaId?: string
}

/** The avatar service's record of a video. */
export interface AvatarGeneration {
  id: string
  /** `in_progress` while it renders. */
  status: string
  videoUrl?: string
  error?: { message?: string }
}
