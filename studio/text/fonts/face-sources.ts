import { type FontCatalogEntry, fontEntryOf } from './catalogue'
import { preferred, projectFaceSources } from './project-faces'
import { SHIPPED_FACES } from './shipped-faces'
import { webFontFaces } from './web-fonts'

/** A file with one face, and what the face covers. */
export interface FaceSource {
  /** Tells the faces of a family apart. */
  key: string
  src: string
  /** Of imported faces, whose addresses no font set may load. */
  bytes?: Uint8Array<ArrayBuffer>
  /** One weight, or the smallest and the largest. */
  weight: string
  style: 'normal' | 'italic'
  /** The width that the face is drawn at, where its file has several. */
  stretch?: string
  unicodeRange?: string
}

/** Every face of a catalogue family, from our own files where there are some. */
export async function catalogueFaces(
  entry: FontCatalogEntry,
  axisTags: readonly string[] = [],
): Promise<readonly FaceSource[]> {
  const shipped = SHIPPED_FACES[entry.value]
  if (shipped) return shipped
  if (!entry.source) return webFontFaces(entry, axisTags)
  return entry.source.faces.map(
    ({ path, weight, style, stretch }): FaceSource => ({
      key: `${path} ${weight}`,
      src: path,
      weight: String(weight),
      style: style ?? 'normal',
      ...(stretch !== undefined && { stretch: `${stretch}%` }),
    }),
  )
}

/** What a font set is told of the face. */
export function faceDescriptors({ weight, style, stretch, unicodeRange }: FaceSource): FontFaceDescriptors {
  return { weight, style, ...(stretch && { stretch }), ...(unicodeRange && { unicodeRange }) }
}

/** The files that hold the faces nearest to the asked one. */
export async function fontSourcesFor(
  family: string,
  weight: number,
  style: 'normal' | 'italic',
  axisTags: readonly string[] = [],
): Promise<readonly FaceSource[]> {
  const imported = projectFaceSources(family, weight, style)
  if (imported.length > 0) return imported
  const entry = fontEntryOf(family)
  const nearest = nearestWeight(entry, weight)
  const styled = preferred(await catalogueFaces(entry, axisTags), (face) => face.style === style)
  return preferred(styled, (face) => coversWeight(face, nearest))
}

/** Of equally near weights the first one listed. */
export function nearestWeight({ weights }: FontCatalogEntry, weight: number): number {
  return weights.reduce(
    (best, candidate) => (Math.abs(candidate - weight) < Math.abs(best - weight) ? candidate : best),
    weights[0] ?? 400,
  )
}

export function coversWeight(face: FaceSource, asked: number): boolean {
  return weightWithin(face, asked) === asked
}

/** The weight that a browser draws the face at. */
export function weightWithin({ weight }: FaceSource, asked: number): number {
  const [min = 400, max = min] = weight.split(' ').map(Number)
  return Math.min(max, Math.max(min, asked))
}

/** Whether the face has one of these letters; a face without a range has them all. */
export function coversText({ unicodeRange }: FaceSource, codePoints: ReadonlySet<number>): boolean {
  if (!unicodeRange) return true
  const ranges = unicodeRange.split(',').map(readRange)
  for (const codePoint of codePoints) {
    if (ranges.some(([first, last]) => codePoint >= first && codePoint <= last)) return true
  }
  return false
}

function readRange(range: string): [first: number, last: number] {
  const [first = '', last = first] = range.trim().replace(/^U\+/i, '').split('-')
  return [Number.parseInt(first.replaceAll('?', '0'), 16), Number.parseInt(last.replaceAll('?', 'F'), 16)]
}
