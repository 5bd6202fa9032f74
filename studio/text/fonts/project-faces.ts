import { decodeBase64 } from '@/base/base64'
import { lookUp } from '@/base/known-entries'
import { createLogger } from '@/base/logger'
import type { ImportedFontRecord } from '@/document/records'
import type { FaceSource } from './face-sources'
import { toSfntBytes } from './font-file'
import { currentFontSet, notifyFontFamiliesLoaded } from './load-notices'
import {
  readVerticalGlyphMetrics,
  readVerticalMetricsTables,
  type VerticalGlyphMetrics,
} from './vertical-metrics'

interface ProjectFace {
  font: ImportedFontRecord
  bytes: Uint8Array<ArrayBuffer>
  /** For those who read outlines from the file. */
  url: string
  registered: FontFace | null
  /** The plain font file, once it is known to place upright letters itself; null when it doesn't. */
  verticalFile?: Uint8Array | null
  checkingVertical?: Promise<void>
}

const logger = createLogger('Fonts')
/** By SHA-256; replaced whole with every project. */
let faces: ReadonlyMap<string, ProjectFace> = new Map()
let registering: Promise<void> = Promise.resolve()

/** The imported faces of the open project. */
export function embeddedFontFaces(): ImportedFontRecord[] {
  return [...faces.values()].map(({ font }) => font)
}

/** Resolves once no registration is under way. */
export function projectFacesRegistered(): Promise<void> {
  return registering
}

/** Replaces the whole set; a font without bytes is told and left out. */
export function registerProjectFontFaces(
  fonts: readonly ImportedFontRecord[],
  loadBytes: (font: ImportedFontRecord) => Promise<Uint8Array | null>,
  onFailure: (font: ImportedFontRecord, error?: unknown) => void,
): Promise<void> {
  registering = registering.then(async () => {
    const loaded = await Promise.all(
      fonts.map(async (font) => {
        try {
          const bytes = await loadBytes(font)
          if (bytes) return await makeFace(font, new Uint8Array(bytes))
          onFailure(font)
        } catch (error) {
          onFailure(font, error)
        }
        return null
      }),
    )
    const previous = faces
    faces = new Map(loaded.flatMap((face) => (face ? [[face.font.sha256, face]] : [])))
    for (const face of previous.values()) disposeFace(face)
    notifyFontFamiliesLoaded([...previous.values(), ...faces.values()].map(({ font }) => font.family))
  })
  return registering
}

/** Adds one newly imported face. */
export async function registerFontFace(font: ImportedFontRecord, bytes: ArrayBuffer): Promise<void> {
  const face = await makeFace(font, new Uint8Array(bytes))
  const previous = faces.get(font.sha256)
  faces = new Map([...faces, [font.sha256, face]])
  if (previous) disposeFace(previous)
  notifyFontFamiliesLoaded([font.family])
}

/** For contexts without a document, which hold no project: the faces come with their addresses. */
export function registerFontsFromUrls(
  fonts: readonly (Pick<
    ImportedFontRecord,
    'sha256' | 'family' | 'style' | 'weight' | 'features' | 'axes'
  > & { url: string })[],
): Promise<void> {
  const addresses = new Map(fonts.map((font) => [font.sha256, font.url]))
  const records = fonts.map(
    ({ sha256, family, style, weight, features, axes }): ImportedFontRecord => ({
      sha256,
      size: 1,
      format: 'woff2',
      fileName: sha256,
      family: family.trim(),
      style,
      weight,
      ...(features && { features }),
      ...(axes && { axes }),
      license: { embedding: 'installable' },
      importedAt: 0,
    }),
  )
  return registerProjectFontFaces(
    records,
    (font) => readAddress(lookUp(addresses, font.sha256)),
    (font, error) => logger.warn(`Failed to register font "${font.family}"`, error ?? ''),
  )
}

/** The imported faces that come nearest to the asked one; none when the family isn't imported. */
export function projectFaceSources(family: string, weight: number, style: 'normal' | 'italic'): FaceSource[] {
  const own = [...faces.values()].filter(({ font }) => font.family === family)
  const styled = preferred(own, ({ font }) => font.style === style)
  return preferred(styled, ({ font }) => weight >= font.weight.min && weight <= font.weight.max).map(
    ({ font, bytes, url }) => ({
      key: font.sha256,
      src: url,
      bytes,
      style: font.style,
      weight: weightRange(font),
    }),
  )
}

/** What the file itself says of an upright letter; null until it was looked at, and where it says nothing. */
export function projectVerticalMetrics(family: string, cluster: string): VerticalGlyphMetrics | null {
  for (const face of faces.values()) {
    if (face.font.family !== family) continue
    if (face.verticalFile === undefined) void ensureVerticalMetrics(face)
    const metrics = face.verticalFile && readVerticalGlyphMetrics(face.verticalFile, cluster)
    if (metrics) return metrics
  }
  return null
}

/** Looks for the vertical tables of these families, so that a render measures with them from its first frame. */
export async function prepareVerticalMetrics(families: readonly string[]): Promise<void> {
  const wanted = [...faces.values()].filter(({ font }) => families.includes(font.family))
  await Promise.all(wanted.map(ensureVerticalMetrics))
}

function ensureVerticalMetrics(face: ProjectFace): Promise<void> {
  if (face.verticalFile !== undefined) return Promise.resolve()
  face.checkingVertical ??= findVerticalFile(face.bytes).then((file) => {
    face.verticalFile = file
    if (file) notifyFontFamiliesLoaded([face.font.family])
  })
  return face.checkingVertical
}

async function findVerticalFile(bytes: Uint8Array<ArrayBuffer>): Promise<Uint8Array | null> {
  try {
    const plain = await toSfntBytes(bytes)
    return readVerticalMetricsTables(plain) ? plain : null
  } catch {
    return null
  }
}

async function makeFace(font: ImportedFontRecord, bytes: Uint8Array<ArrayBuffer>): Promise<ProjectFace> {
  const fontSet = currentFontSet()
  let registered: FontFace | null = null
  if (fontSet && typeof FontFace !== 'undefined') {
    registered = await new FontFace(font.family, bytes, {
      style: font.style,
      weight: weightRange(font),
    }).load()
    fontSet.add(registered)
  }
  return { font, bytes, url: URL.createObjectURL(new Blob([bytes])), registered }
}

function disposeFace({ registered, url }: ProjectFace): void {
  if (registered) currentFontSet()?.delete(registered)
  URL.revokeObjectURL(url)
}

async function readAddress(url: string): Promise<Uint8Array | null> {
  if (url.startsWith('data:')) return decodeBase64(url)
  const response = await fetch(url)
  return response.ok ? new Uint8Array(await response.arrayBuffer()) : null
}

function weightRange({ weight }: ImportedFontRecord): string {
  return weight.min === weight.max ? String(weight.min) : `${weight.min} ${weight.max}`
}

/** The values that fit, or all where none does. */
export function preferred<Value>(
  values: readonly Value[],
  fits: (value: Value) => boolean,
): readonly Value[] {
  const fitting = values.filter(fits)
  return fitting.length > 0 ? fitting : values
}
