/*
 * Searches stock pictures and films through the hosted service and downloads a chosen one as a
 * File. Search answers are checked entry by entry against the schemas, and those that do not fit
 * are dropped without failing the search. Each result carries its download address, an expiry time
 * and the attribution, whose source id later names the file. The search needs a hosted account,
 * while the download goes straight to the result's address.
 */
import type { Attribution } from '@quobrix/desktop-bridge/toolbelt'
import { z } from 'zod'
import { downloadBoundedMedia, hostedApiJson } from '@/base/hosted-api'
import { newId } from '@/base/ids'
import { assertDownloaded, requireHostedAccount } from './hosted-requests'

export type StockKind = 'video' | 'image'

/** What a search found; it can be fetched for a while. */
export interface StockResult {
  id: string
  kind: StockKind
  label: string
  url: string
  /** A small picture of it. */
  thumbnail: string
  width: number
  height: number
  /** Seconds, of a video. */
  duration?: number
  /** Milliseconds since 1970. */
  expires: number
  attribution: Attribution
}

interface StockSearch {
  kind: StockKind
  /** Without one the collection's own choice. */
  query?: string
  page: number
  limit: number
  orientation?: 'landscape' | 'portrait' | 'square'
}

/**
 * Half an hour, counted from the moment a result is read.
 */
const LIFE_MS = 30 * 60_000
/**
 * 128 MiB, or 134,217,728 bytes.
 */
const MOST_BYTES = 128 * 1024 ** 2
const LONGEST_NAME = 200
/** A film in full HD needs no larger file. */
const LONGEST_EDGE = 1920

/**
 * Accepts https addresses on the domain itself or a subdomain. The start or dot required before
 * the name keeps out hosts that merely end in the same letters.
 */
const link = z.url({ protocol: /^https$/, hostname: /(^|\.)pexels\.com$/ })
/**
 * The files' own links are plain strings here, so one odd link does not discard the whole film;
 * bestFile checks them one by one.
 */
const videoSchema = z.object({
  id: z.number(),
  url: link,
  image: link,
  duration: z.number(),
  user: z.object({ name: z.string() }),
  video_files: z.array(
    z.object({
      link: z.string(),
      file_type: z.string(),
      width: z.number().nullable(),
      height: z.number().nullable(),
    }),
  ),
})
const photoSchema = z.object({
  id: z.number(),
  url: link,
  width: z.number(),
  height: z.number(),
  alt: z.string().nullish(),
  photographer: z.string(),
  src: z.object({ large2x: link.optional(), original: link, medium: link }),
})

/** Sends only what is searched for. */
export async function searchStock(
  { kind, query, page, limit, orientation }: StockSearch,
  signal?: AbortSignal,
): Promise<{ results: StockResult[]; total: number }> {
  const search = new URLSearchParams({
    page: String(page),
    per_page: String(limit),
    ...(query && { query }),
    ...(orientation && { orientation }),
  })
  const answer = await hostedApiJson<{ videos?: unknown[]; photos?: unknown[]; total_results?: number }>(
    `/api/stock/${kind === 'video' ? 'videos' : 'photos'}?${search}`,
    { method: 'GET' },
    requireHostedAccount(),
    signal,
  )
  // The readers return a list of one or none, which lets flatMap leave out unreadable entries.
  const results =
    kind === 'video' ? (answer.videos ?? []).flatMap(readVideo) : (answer.photos ?? []).flatMap(readPhoto)
  // Without a total from the service, the number of readable results on this page stands in.
  return { results, total: answer.total_results ?? results.length }
}

export async function downloadStock(
  { kind, url, attribution }: StockResult,
  signal?: AbortSignal,
): Promise<File> {
  // Sends neither cookies nor the page's address to the file's host.
  const response = await fetch(url, { credentials: 'omit', referrerPolicy: 'no-referrer', signal })
  assertDownloaded(response, 'The stock file could not be downloaded')
  const body = await downloadBoundedMedia(response, { signal, maxBytes: MOST_BYTES })
  const type = kind === 'video' ? 'video/mp4' : body.type || 'image/jpeg'
  // The ending comes from the type: `image/jpeg` gives `jpg`, `video/mp4` gives `mp4`.
  const name = `pexels-${attribution.sourceId}.${type.split('/')[1]!.replace('jpeg', 'jpg')}`
  return new File([body], name, { type })
}

function readVideo(found: unknown): StockResult[] {
  const video = videoSchema.safeParse(found).data
  // Stays undefined both when the entry does not parse and when it has no usable MP4; either way
  // the film is left out.
  const file = video && bestFile(video.video_files)
  if (!file) return []
  const { id, url, image, duration, user } = video
  return [
    {
      id: newId(),
      kind: 'video',
      label: `Pexels video ${id}`,
      url: file.link,
      thumbnail: image,
      width: file.width ?? 0,
      height: file.height ?? 0,
      duration,
      expires: Date.now() + LIFE_MS,
      attribution: credit(id, user.name, url),
    },
  ]
}

function readPhoto(found: unknown): StockResult[] {
  const photo = photoSchema.safeParse(found).data
  if (!photo) return []
  const { id, url, width, height, alt, photographer, src } = photo
  return [
    {
      id: newId(),
      kind: 'image',
      label: alt?.slice(0, LONGEST_NAME) || `Pexels photo ${id}`,
      url: src.large2x ?? src.original,
      thumbnail: src.medium,
      width,
      height,
      expires: Date.now() + LIFE_MS,
      attribution: credit(id, photographer, url),
    },
  ]
}

type VideoFile = z.infer<typeof videoSchema>['video_files'][number]

/** The largest MP4 that fits, else the smallest. */
function bestFile(files: readonly VideoFile[]): VideoFile | undefined {
  // The longer side, so upright films are measured like wide ones; an unknown size counts as 0.
  const edge = ({ width, height }: VideoFile) => Math.max(width ?? 0, height ?? 0)
  const usable = files
    .filter((file) => file.file_type === 'video/mp4' && link.safeParse(file.link).success)
    .sort((a, b) => edge(b) - edge(a))
  // The list runs from largest to smallest. Edges of 3840, 1920 and 1280 give 1920; with only 3840
  // and 2560 none fits, and the last, 2560, is taken.
  return usable.find((file) => edge(file) <= LONGEST_EDGE) ?? usable.at(-1)
}

function credit(id: number, author: string, sourceUrl: string): Attribution {
  return {
    provider: 'Pexels',
    sourceId: String(id),
    author: author.slice(0, LONGEST_NAME),
    sourceUrl,
    license: 'Pexels License',
  }
}
