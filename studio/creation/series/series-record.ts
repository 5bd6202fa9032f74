import { z } from 'zod'
import { isSameName, nameKey } from '@/base/names'
import { newReason, TextError } from '@/base/text-error'
import { STYLE_LANES } from '@/executor/perception/style-lanes'

export const MAX_SERIES_RULES = 60
export const LONGEST_SERIES_RULE = 300
export const LONGEST_SERIES_NAME = 80

const name = z.string().min(1).max(200)
const time = z.number().min(0)
const seconds = z.number().min(0)

const seriesSoundSchema = z.object({
  presenter: z.object({ id: name.optional(), name, image: z.string().optional() }).optional(),
  voice: z.object({ id: name.optional(), name }).optional(),
  music: z.object({ name, mediaId: name }).optional(),
  language: z.object({ code: name, name }).optional(),
})

const seriesLookSchema = z.object({
  /** The most used first, as the typefaces. */
  colors: z.array(z.string().min(1).max(40)).max(24),
  fonts: z.array(name).max(24),
  captionLook: z
    .object({
      /** Absent for a look made by hand. */
      id: name.optional(),
      name,
      fontSizeMultiplier: z.number().optional(),
      xPercent: z.number().optional(),
      yPercent: z.number().optional(),
      casing: z.enum(['source', 'upper', 'lower']).optional(),
    })
    .optional(),
})

const seriesFlowSchema = z.object({
  seconds,
  lanes: z.array(
    z.object({
      kind: z.enum(STYLE_LANES),
      clips: z.int().min(0),
      seconds,
      spans: z.array(z.tuple([seconds, seconds])),
    }),
  ),
  captionWords: z.object({ min: z.int(), median: z.int(), max: z.int() }).optional(),
})

/** A style that new videos, its episodes, are made in. It never holds what a video tells. */
export const seriesRecordSchema = z.object({
  version: z.literal(1),
  id: z.uuid(),
  name: z.string().trim().min(1).max(LONGEST_SERIES_NAME),
  /** Milliseconds since 1970, as all times of the record itself. */
  createdAt: time,
  updatedAt: time,
  canvas: z.object({
    width: z.number().positive(),
    height: z.number().positive(),
    fps: z.number().positive(),
  }),
  /** The folder, inside that of the series, with what was read from the project. */
  style: z.object({ folder: name, projectId: name, at: time }),
  look: seriesLookSchema,
  sound: seriesSoundSchema,
  flow: seriesFlowSchema,
  rules: z
    .array(
      z.object({
        text: z.string().min(1).max(LONGEST_SERIES_RULE),
        at: time,
        /** In which it was kept. */
        episode: z.int().min(1).optional(),
      }),
    )
    .max(MAX_SERIES_RULES),
  episodes: z.array(z.object({ projectId: name, number: z.int().min(1), title: name, createdAt: time })),
})

export type SeriesRecord = z.infer<typeof seriesRecordSchema>
export type SeriesLook = SeriesRecord['look']
export type SeriesSound = SeriesRecord['sound']
export type SeriesFlow = SeriesRecord['flow']
export type SeriesRule = SeriesRecord['rules'][number]
export type SeriesEpisode = SeriesRecord['episodes'][number]

export class SeriesError extends TextError {
  override name = 'SeriesError'
}

export function seriesNameEquals(a: string, b: string): boolean {
  return isSameName(a, b)
}

export function addSeriesRule(
  series: SeriesRecord,
  text: string,
  at: number,
  episode?: number,
): SeriesRecord {
  const rule = onOneLine(text)
  if (!rule) throw new SeriesError(newReason('errors.ruleEmpty'))
  if (rule.length > LONGEST_SERIES_RULE) {
    throw new SeriesError(newReason('errors.ruleLong', { count: LONGEST_SERIES_RULE }))
  }
  if (series.rules.some((kept) => isSameName(kept.text, rule))) {
    throw new SeriesError(newReason('errors.ruleKnown', { name: series.name }))
  }
  if (series.rules.length >= MAX_SERIES_RULES) {
    throw new SeriesError(newReason('errors.seriesFull', { name: series.name, count: MAX_SERIES_RULES }))
  }
  const added = { text: rule, at, ...(episode !== undefined && { episode }) }
  return { ...series, updatedAt: at, rules: [...series.rules, added] }
}

/** The lines that say something. */
export function ruleLines(text: string): string[] {
  return text.split('\n').map(onOneLine).filter(Boolean)
}

/** One rule a line; one that was there before keeps its time and episode. */
export function rulesOfText(text: string, before: readonly SeriesRule[], at: number): SeriesRule[] {
  const lines = new Map(ruleLines(text).map((line) => [nameKey(line), line]))
  return [...lines.values()].map((line) => before.find((rule) => rule.text === line) ?? { text: line, at })
}

export function seriesOfProject(projectId: string, series: readonly SeriesRecord[]): SeriesRecord | null {
  return series.find((record) => episodeOf(record, projectId)) ?? null
}

export function episodeOf({ episodes }: SeriesRecord, projectId: string): SeriesEpisode | null {
  return episodes.find((episode) => episode.projectId === projectId) ?? null
}

/** Numbers are not given twice while a later episode is there. Without a title it is called by its number. */
export function addEpisode(
  series: SeriesRecord,
  { projectId, title }: Pick<SeriesEpisode, 'projectId' | 'title'>,
  at: number,
): SeriesRecord {
  const number = Math.max(0, ...series.episodes.map((episode) => episode.number)) + 1
  const episode = { projectId, number, title: onOneLine(title) || `Episode ${number}`, createdAt: at }
  return { ...series, updatedAt: at, episodes: [...series.episodes, episode] }
}

export function removeEpisode(series: SeriesRecord, projectId: string, at: number): SeriesRecord {
  const episodes = series.episodes.filter((episode) => episode.projectId !== projectId)
  return episodes.length === series.episodes.length ? series : { ...series, updatedAt: at, episodes }
}

function onOneLine(text: string): string {
  return text.trim().replace(/\s+/g, ' ')
}
