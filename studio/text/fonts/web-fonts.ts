import { type FontCatalogEntry, fontOptionsOf } from './catalogue'
import type { FaceSource } from './face-sources'

/** Where stylesheets of catalogue families come from, and the one host whose files they may name. */
export const webFontService = {
  stylesheets: import.meta.env?.VITE_FONT_STYLESHEETS ?? 'https://fonts.googleapis.com/css2',
  filesOrigin: import.meta.env?.VITE_FONT_FILES_ORIGIN ?? 'https://fonts.gstatic.com',
}

/** How long a text waits for the service to answer, and then for the files of a font. A film waits for both. */
const ANSWER_TIMEOUT_MS = 1500
const FILE_TIMEOUT_MS = 5000
const FILM_TIMEOUT_MS = 30_000
/** Nobody waits again this soon for a service that didn't answer. */
const RETRY_AFTER_MS = 60_000

let silentUntil = 0
let answeredAt = Number.NEGATIVE_INFINITY
let waitingFilms = 0

export async function askFontService<Answer>(ask: () => Promise<Answer>): Promise<Answer> {
  const isSilent = performance.now() < silentUntil && !waitsForFilm()
  if (!navigator.onLine || isSilent) throw new Error('The font service is out of reach.')
  const askedAt = performance.now()
  const answer = ask()
  // A late answer proves that the service is there.
  answer.then(
    () => {
      answeredAt = performance.now()
      silentUntil = 0
    },
    () => {},
  )
  return withinTime(answer, ANSWER_TIMEOUT_MS, () => {
    if (answeredAt < askedAt) silentUntil = performance.now() + RETRY_AFTER_MS
  })
}

/** While this runs, fonts get the time that a film has and a preview has not. */
export async function waitingForFilm<Result>(work: () => Promise<Result>): Promise<Result> {
  waitingFilms++
  try {
    return await work()
  } finally {
    waitingFilms--
  }
}

export function waitsForFilm(): boolean {
  return waitingFilms > 0
}

/** For `FontFace.load` and its like, which wait for a silent server as long as the browser does. */
export function loadFontFiles<Faces>(loading: Promise<Faces>): Promise<Faces> {
  return withinTime(loading, FILE_TIMEOUT_MS)
}

async function withinTime<Result>(
  work: Promise<Result>,
  limitMs: number,
  onLate?: () => void,
): Promise<Result> {
  let timer: ReturnType<typeof setTimeout> | undefined
  const late = new Promise<never>((_, reject) => {
    timer = setTimeout(
      () => {
        onLate?.()
        reject(new Error('The font service does not answer.'))
      },
      waitsForFilm() ? FILM_TIMEOUT_MS : limitMs,
    )
  })
  return Promise.race([work, late]).finally(() => clearTimeout(timer))
}

/** The request for a family's stylesheet: its weight axis and the asked axes, else its weights. */
export function webFontStylesheetUrl(
  entry: FontCatalogEntry,
  style: 'normal' | 'italic' = 'normal',
  axisTags: readonly string[] = [],
): string {
  const isItalic = style === 'italic' && entry.styles?.includes('italic') === true
  const axes = fontOptionsOf(entry.value)
    .axes.filter(({ tag }) => tag === 'wght' || axisTags.includes(tag))
    .sort((a, b) => serviceOrder(a.tag, b.tag))
  const family = encodeURIComponent(entry.family).replaceAll('%20', '+')
  return `${webFontService.stylesheets}?family=${family}${faceSelection(entry, isItalic, axes)}&display=swap`
}

const stylesheets = new Map<string, Promise<FaceSource[]>>()

/** The faces that a family's stylesheets declare. A failed request is made again the next time. */
export function webFontFaces(
  entry: FontCatalogEntry,
  axisTags: readonly string[] = [],
): Promise<FaceSource[]> {
  const requests = (entry.styles ?? ['normal']).map((style) => {
    const url = webFontStylesheetUrl(entry, style, axisTags)
    const known = stylesheets.get(url) ?? fetchStylesheet(url)
    stylesheets.set(url, known)
    known.catch(() => stylesheets.delete(url))
    return known
  })
  return Promise.all(requests).then((faces) => faces.flat())
}

/** Reads the faces of a foreign stylesheet; those with files elsewhere are left out. */
export function readFontStylesheet(css: string, filesOrigin: string): FaceSource[] {
  return [...css.matchAll(/@font-face\s*{([^}]*)}/g)].flatMap(([, body = '']) => {
    const descriptor = (name: string) =>
      new RegExp(`(?:^|[;\\s])${name}\\s*:\\s*([^;]+)`).exec(body)?.[1]?.trim()
    const src = /url\(\s*["']?([^"')\s]+)["']?\s*\)/.exec(descriptor('src') ?? '')?.[1]
    const address = src && URL.canParse(src) ? new URL(src) : null
    if (address?.protocol !== 'https:' || address.origin !== filesOrigin) return []
    const weight = /^\d{1,4}( \d{1,4})?$/.exec(descriptor('font-weight') ?? '')?.[0] ?? '400'
    const unicodeRange = /^[U+0-9A-F?,\s-]+$/i.exec(descriptor('unicode-range') ?? '')?.[0]
    return {
      key: address.href,
      src: address.href,
      weight,
      style: descriptor('font-style') === 'italic' ? 'italic' : 'normal',
      ...(unicodeRange && { unicodeRange }),
    }
  })
}

async function fetchStylesheet(url: string): Promise<FaceSource[]> {
  const response = await askFontService(() => fetch(url, { credentials: 'omit' }))
  if (!response.ok) throw new Error(`The font service answered ${response.status}.`)
  return readFontStylesheet(await response.text(), webFontService.filesOrigin)
}

function faceSelection(
  entry: FontCatalogEntry,
  isItalic: boolean,
  axes: readonly { tag: string; min: number; max: number }[],
): string {
  if (axes.length === 0) {
    const weights = entry.weights.length > 0 ? entry.weights : [400]
    return isItalic
      ? `:ital,wght@${weights.map((weight) => `1,${weight}`).join(';')}`
      : `:wght@${weights.join(';')}`
  }
  const tags = axes.map(({ tag }) => tag).join(',')
  const ranges = axes.map(({ min, max }) => `${min}..${max}`).join(',')
  return isItalic ? `:ital,${tags}@1,${ranges}` : `:${tags}@${ranges}`
}

/** The service wants its own axes, in small letters, before those of the font's makers. */
function serviceOrder(a: string, b: string): number {
  const isRegistered = (tag: string) => tag === tag.toLowerCase()
  if (isRegistered(a) !== isRegistered(b)) return isRegistered(a) ? -1 : 1
  return a < b ? -1 : 1
}
