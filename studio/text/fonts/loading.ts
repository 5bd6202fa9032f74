import type { Reason } from '@quobrix/desktop-bridge/reason'
import { firstOf } from '@/base/known-entries'
import { createLogger } from '@/base/logger'
import { mapTuple } from '@/base/map-tuple'
import { notices } from '@/base/notices'
import { keepValue, storedList } from '@/base/stored-value'
import { errorText, newReason } from '@/base/text-error'
import { getLoadedProjectId } from '@/document/load/loaded-project'
import type { TextItem } from '@/document/records'
import { layoutText, sharedTextMeasurer } from '../layout/text-layout'
import { resolveTextSpans } from '../layout/text-style'
import { ASCII_FONT_FAMILY } from './ascii-face'
import { type FontCatalogEntry, fontEntryOf } from './catalogue'
import { cssFamily } from './css-font'
import {
  catalogueFaces,
  coversText,
  coversWeight,
  type FaceSource,
  faceDescriptors,
  fontSourcesFor,
} from './face-sources'
import { faceVariantsLoaded } from './face-variants'
import { readFamilyFeatures } from './font-features'
import { currentFontSet, notifyFontFamiliesLoaded } from './load-notices'
import { embeddedFontFaces } from './project-faces'
import { DEFAULT_FONT_FAMILY, SHIPPED_FACES } from './shipped-faces'
import { askFontService, loadFontFiles, waitsForFilm, webFontStylesheetUrl } from './web-fonts'

const LOAD_PROBE = 'BESbswy'
const WIDTH_PROBE = 'HAMBURGEFONTSIVЖЯЦЩ0123456789'
const PROBE_INTERVAL_MS = 30
/** What a render registers where nobody names weights. */
const RENDER_WEIGHTS = [400, 500, 600, 700]

const logger = createLogger('Fonts')
const loadingFamilies = new Map<string, Promise<boolean>>()
const loadedFamilies = new Set<string>()
const facesInSet = new Set<string>()
const toldFamilies = new Set<string>()
/** By font, the letters that its faces have: to ask the browser for all those of a film takes longer than a frame. */
const loadedLetters = new Map<string, Set<string>>()

/**
 * Loads and waits; never throws: a missing face is drawn by its fallback, and the person is told. The answer are the
 * families that can't be had.
 */
export async function loadFonts(
  families: readonly string[],
  weights: readonly number[] = [400],
  extraText = '',
): Promise<string[]> {
  // The default family draws what the others lack.
  const wanted = families.length > 0 ? [...families, DEFAULT_FONT_FAMILY] : []
  const missing = await loadFaces(wanted, weights, extraText)
  tellMissingFonts(families, missing)
  return missing
}

/** The answer are the families that can't be had. */
async function loadFaces(
  families: readonly string[],
  weights: readonly number[],
  text: string,
): Promise<string[]> {
  const fonts = globalThis.document?.fonts
  const wanted = familiesToLoad(families)
  if (!fonts || wanted.length === 0) return []
  const arrived = await Promise.all(wanted.map(loadFamily))
  const loaded = wanted.filter((_, at) => arrived[at])
  await Promise.allSettled(
    loaded.flatMap((family) =>
      facesToCheck(family, weights).map((font) => loadLetters(fonts, font, LOAD_PROBE + text)),
    ),
  )
  await waitForFontsByWidth(loaded, weights, text)
  return wanted.filter((_, at) => !arrived[at])
}

async function loadLetters(fonts: FontFaceSet, font: string, text: string): Promise<void> {
  const loaded = loadedLetters.get(font) ?? new Set()
  const letters = [...new Set(text)].filter((letter) => !loaded.has(letter))
  if (letters.length === 0) return
  const missing = letters.join('')
  if (!fonts.check(font, missing)) await loadFontFiles(fonts.load(font, missing))
  loadedLetters.set(font, new Set([...(loadedLetters.get(font) ?? []), ...letters]))
}

/** Waits until text in these families has their widths; answers the `family:weight` pairs that didn't come. */
export async function waitForFontsByWidth(
  families: readonly string[],
  weights: readonly number[] = [400],
  extraText = '',
  timeoutMs = 3000,
): Promise<string[]> {
  const context = typeof OffscreenCanvas === 'undefined' ? null : new OffscreenCanvas(1, 1).getContext('2d')
  if (!context) return []
  const deadline = performance.now() + timeoutMs
  const missing: string[] = []
  for (const family of familiesToLoad(families)) {
    for (const weight of weightsOf(fontEntryOf(family), weights)) {
      while (!hasOwnWidth(context, family, weight, WIDTH_PROBE + extraText)) {
        if (performance.now() >= deadline) {
          missing.push(`${family}:${weight}`)
          break
        }
        await new Promise((resolve) => setTimeout(resolve, PROBE_INTERVAL_MS))
      }
    }
  }
  return missing
}

/** Every face that the spans of a text need, its features and axes included. */
export async function waitForTextFaces(style: Partial<TextItem>): Promise<void> {
  const item = { text: '', ...style } as TextItem
  const spans = resolveTextSpans(item)
  await registerRenderFonts(
    spans.map((span) => span.fontFamily),
    {
      fallbackFamilies: spans.flatMap((span) => span.fallbackFamilies),
      weights: [...new Set(spans.map((span) => span.fontWeight))],
      usedCodePoints: codePointsOf(spans.map((span) => span.text).join('')),
    },
  )
  requestFaceVariants(item)
  await faceVariantsLoaded()
}

/** Asks for the faces that carry features and axes; which letters stand upright in columns only a layout tells. */
export function requestFaceVariants(item: TextItem): void {
  const measurer = sharedTextMeasurer()
  if (measurer) layoutText(item, 1000, 1000, measurer)
  else resolveTextSpans(item)
}

/**
 * What a render needs of these families, in workers too; answers those that can't be had. Where a fallback can't
 * be had, the system's own fonts may still have its letters, so nobody is told.
 */
export async function registerRenderFonts(
  families: readonly string[],
  options: {
    fallbackFamilies: readonly string[]
    weights?: readonly number[]
    usedCodePoints: ReadonlySet<number>
    /** The person isn't told of a missing font. */
    quiet?: boolean
  },
): Promise<string[]> {
  const { fallbackFamilies, weights = RENDER_WEIGHTS, usedCodePoints, quiet } = options
  const text = String.fromCodePoint(...[...usedCodePoints].slice(0, 4096))
  const load = quiet ? loadFaces : loadFonts
  const [missing] = await Promise.all(
    globalThis.document
      ? [load(families, weights, text), loadFaces(fallbackFamilies, weights, text)]
      : mapTuple([families, fallbackFamilies], (names) =>
          registerWorkerFonts(names, weights, usedCodePoints),
        ),
  )
  await Promise.all(familiesToLoad(families).map((family) => readLoadedFeatures(family, usedCodePoints)))
  return missing
}

async function registerWorkerFonts(
  families: readonly string[],
  weights: readonly number[],
  usedCodePoints: ReadonlySet<number>,
): Promise<string[]> {
  const fontSet = currentFontSet()
  if (!fontSet || typeof FontFace === 'undefined') return []
  const missing: string[] = []
  await Promise.all(
    familiesToLoad(families).map(async (family) => {
      try {
        const entry = fontEntryOf(family)
        const isOwn = entry.source !== undefined || SHIPPED_FACES[family] !== undefined
        const faces = await catalogueFaces(entry)
        const needed = faces.filter(
          (face) =>
            coversText(face, usedCodePoints) &&
            (isOwn || weights.some((weight) => coversWeight(face, weight))),
        )
        await registerFaces(fontSet, family, needed.length > 0 ? needed : faces.slice(0, 1))
      } catch (error) {
        missing.push(family)
        logger.warn(`Failed to register render font "${family}":`, error)
      }
    }),
  )
  return missing
}

export function codePointsOf(text: string): Set<number> {
  return new Set([...text].map((letter) => letter.codePointAt(0)!))
}

/** Of the files that the text has loaded; one weight stands for all. */
function readLoadedFeatures(family: string, letters: ReadonlySet<number>): Promise<void> {
  return readFamilyFeatures(family, async () => {
    const faces = await fontSourcesFor(family, 400, 'normal')
    return faces.filter((face) => coversText(face, letters))
  })
}

/** One load a family at a time; false when it can't be had. */
function loadFamily(family: string): Promise<boolean> {
  if (loadedFamilies.has(family)) return Promise.resolve(true)
  const known = loadingFamilies.get(family)
  // Whoever asked before may not have had the time that a film has.
  if (known) return waitsForFilm() ? known.then((isLoaded) => isLoaded || loadFamily(family)) : known
  const loading = loadCatalogueFamily(fontEntryOf(family))
    .then(
      () => {
        loadedFamilies.add(family)
        return true
      },
      (error) => {
        logger.warn(`Failed to load font "${family}":`, error)
        return false
      },
    )
    .finally(() => loadingFamilies.delete(family))
  loadingFamilies.set(family, loading)
  return loading
}

async function loadCatalogueFamily(entry: FontCatalogEntry): Promise<void> {
  const shipped = SHIPPED_FACES[entry.value]
  if (shipped) {
    for (const face of shipped) addFace(document.fonts, entry.family, face)
  } else if (entry.source) addFontRules(entry, entry.source)
  else await addStylesheets(entry)
  const face = firstOf(facesToCheck(entry.value, []))
  const faces = await loadFontFiles(document.fonts.load(face, LOAD_PROBE))
  if (faces.length === 0) throw new Error(`No face of ${entry.family} was found.`)
}

/** Our own files, as rules that the page loads from when text needs them. */
function addFontRules(
  { value, family }: FontCatalogEntry,
  source: NonNullable<FontCatalogEntry['source']>,
): void {
  if (findMarker(value)) return
  const marker = document.createElement('style')
  marker.dataset.font = value
  marker.textContent = source.faces
    .map(
      ({ path, weight, style = 'normal', format = 'woff2', stretch = 100 }) =>
        `@font-face { font-family: ${cssFamily(family)}; font-style: ${style}; font-weight: ${weight}; ` +
        `font-stretch: ${stretch}%; src: url(${JSON.stringify(path)}) format("${format}"); }`,
    )
    .join('\n')
  document.head.append(marker)
}

/** One for each style. When one fails all go again, so that the next try asks for them anew. */
async function addStylesheets(entry: FontCatalogEntry): Promise<void> {
  if (findMarker(entry.value)) return
  const links = (entry.styles ?? ['normal']).map((style) => {
    const link = document.createElement('link')
    link.rel = 'stylesheet'
    link.crossOrigin = 'anonymous'
    link.dataset.font = entry.value
    link.href = webFontStylesheetUrl(entry, style)
    return link
  })
  const load = (link: HTMLLinkElement) =>
    new Promise((resolve, reject) => {
      link.onload = resolve
      link.onerror = reject
      document.head.append(link)
    })
  try {
    await askFontService(() => Promise.all(links.map(load)))
  } catch (error) {
    for (const link of links) link.remove()
    throw new Error(`Failed to load font: ${entry.value}`, { cause: error })
  }
}

function findMarker(value: string): Element | null {
  return document.head.querySelector(`[data-font="${CSS.escape(value)}"]`)
}

async function registerFaces(
  fontSet: FontFaceSet,
  family: string,
  faces: readonly FaceSource[],
): Promise<void> {
  await Promise.all(
    faces.map(async (source) => {
      const face = addFace(fontSet, family, source)
      try {
        if (face) await loadFontFiles(face.load())
      } catch (error) {
        facesInSet.delete(faceKey(family, source))
        // Arriving late it would change the letters in the middle of a film.
        if (face) fontSet.delete(face)
        throw error
      }
    }),
  )
  notifyFontFamiliesLoaded([family])
}

function addFace(fontSet: FontFaceSet, family: string, source: FaceSource): FontFace | null {
  const key = faceKey(family, source)
  if (facesInSet.has(key)) return null
  facesInSet.add(key)
  const face = new FontFace(family, `url(${JSON.stringify(source.src)})`, faceDescriptors(source))
  fontSet.add(face)
  return face
}

function faceKey(family: string, { style, weight, src }: FaceSource): string {
  return [family, style, weight, src].join('|')
}

/** Imported faces and those of the effects are in the font set already. */
function familiesToLoad(families: readonly string[]): string[] {
  const present = new Set([ASCII_FONT_FAMILY, ...embeddedFontFaces().map(({ family }) => family)])
  const names = families.map((family) => family.trim() || DEFAULT_FONT_FAMILY)
  return [...new Set(names)].filter((family) => !present.has(family))
}

function facesToCheck(family: string, weights: readonly number[]): string[] {
  const entry = fontEntryOf(family)
  return (entry.styles ?? ['normal']).flatMap((style) =>
    weightsOf(entry, weights).map((weight) => `${style} ${weight} 16px ${cssFamily(entry.family)}`),
  )
}

function weightsOf(entry: FontCatalogEntry, weights: readonly number[]): readonly number[] {
  return weights.length > 0 ? weights : entry.weights
}

/** The family decides the width once text has another one than in a font that every system has. */
function hasOwnWidth(
  context: OffscreenCanvasRenderingContext2D,
  family: string,
  weight: number,
  text: string,
): boolean {
  return ['serif', 'monospace'].some((generic) => {
    context.font = `${weight} 48px ${generic}`
    const fallbackWidth = context.measureText(text).width
    context.font = `${weight} 48px ${cssFamily(family)}, ${generic}`
    return context.measureText(text).width !== fallbackWidth
  })
}

const TOLD_KEY = 'quobrix:fonts:told-missing'
const MOST_TOLD = 200

/** Once in each project, not with its every opening; again after the font was there for a while. */
function tellMissingFonts(wanted: readonly string[], missing: readonly string[]): void {
  if (toldFamilies.size === 0) for (const entry of storedList(TOLD_KEY, String) ?? []) toldFamilies.add(entry)
  const { size } = toldFamilies
  const news: string[] = []
  for (const family of new Set([...wanted, ...missing])) {
    const entry = `${getLoadedProjectId()} ${family}`
    if (!missing.includes(family)) toldFamilies.delete(entry)
    else if (!toldFamilies.has(entry)) {
      toldFamilies.add(entry)
      news.push(family)
    }
  }
  if (news.length > 0) notices.warning(errorText(missingFonts(news)))
  if (news.length > 0 || toldFamilies.size < size) keepValue(TOLD_KEY, [...toldFamilies].slice(-MOST_TOLD))
}

export function missingFonts(families: readonly string[]): Reason {
  return newReason('errors.fontsMissing', { fonts: families.join(', '), fallback: DEFAULT_FONT_FAMILY })
}
