/*
 * Takes font files into a project: each is checked, its bytes go into the project's `fonts`
 * folder, and a cleaned record joins the project's list. An import holds a lock for its project
 * and tests each file against the stored fonts and those added in the same run. The list is saved
 * once at the end, even when the run breaks off midway. A refused file is noted in `failed` and
 * the rest go on, while an ended guard or a closed project stops the run. `admitFont` holds the
 * rules for a face that has been read already.
 */
import { graphicBytesFingerprint } from '@quobrix/agent-core/graphics/stored-scenes'
import { isRecord } from '@quobrix/agent-core/plain-data'
import type { Reason } from '@quobrix/desktop-bridge/reason'
import type { EditGuard } from '@/base/abort-guard'
import { createLogger } from '@/base/logger'
import { newReason, reasonOf, TextError } from '@/base/text-error'
import { CurrentProjectStore } from '@/document/core/project-store'
import type { ImportedFontRecord } from '@/document/records'
import { isNumber, numberOr, textOr } from '@/document/values/stored-fields'
import { libraryPorts, type ReadFont } from '../ports'
import { currentWorkspaceRoot, workspaceFileScope } from '../session'
import { cleanFileName, projectPath, splitFileName } from '../workspace/paths'
import { getProject, updateProject } from '../workspace/projects'
import { readWorkspaceFile, withWorkspaceLock, writeWorkspaceFile } from '../workspace/workspace-files'
import { fontFileName } from './project-bundle-manifest'

export type FontCheck = { ok: true; font: ImportedFontRecord } | ({ ok: false } & Reason)

export interface FontImport {
  added: ImportedFontRecord[]
  failed: ({ fileName: string } & Reason)[]
}

const MAX_FONTS = 64
const MAX_FONT_BYTES = 32 * 1024 * 1024
const MAX_NAME_LENGTH = 200
const MAX_NOTE_LENGTH = 1000
const MAX_WEIGHT = 1000

const log = createLogger('ProjectFonts')

/** The font files that the person picks; none when they cancel. */
export function pickFontFiles({ multiple }: { multiple: boolean }): Promise<File[]> {
  const input = Object.assign(document.createElement('input'), {
    type: 'file',
    accept: '.ttf,.otf,.woff,.woff2',
    hidden: true,
    multiple,
  })
  // In the page it outlives the system's dialog.
  document.body.append(input)
  // Either event settles the promise. Without the `cancel` listener a dismissed dialog would leave
  // it pending and the input in the page.
  return new Promise<File[]>((resolve) => {
    input.addEventListener('change', () => resolve([...(input.files ?? [])]))
    input.addEventListener('cancel', () => resolve([]))
    input.click()
  }).finally(() => input.remove())
}

/** Copies font files into the open project. Refused files are told, and the others go on. */
export async function importProjectFonts(
  files: readonly File[],
  { projectId, guard }: { projectId: string; guard: EditGuard },
): Promise<FontImport> {
  if (!isOpen(projectId))
    throw new TextError(reasonOf('Open the project before importing fonts.', 'errors.projectNotOpen'))
  const event = log.startEvent('fonts.import')
  event.merge({ projectId, files: files.length })
  const result: FontImport = { added: [], failed: [] }
  // A function, because `result` fills up while the import runs. After a failure the log then
  // tells how far it came.
  const counts = () => ({ added: result.added.length, failed: result.failed.length })
  try {
    // Two imports at once would each save a list without the other's fonts.
    await withWorkspaceLock(`fonts:${projectId}`, () => addFonts(files, projectId, guard, result))
    event.success({ ...counts(), families: [...new Set(result.added.map(({ family }) => family))] })
    return result
  } catch (error) {
    event.failure(error, counts())
    throw error
  }
}

/** Whether a project with these fonts can take the file, and what it then remembers of it. */
export async function checkFontFile(
  bytes: ArrayBuffer,
  fileName: string,
  fonts: readonly ImportedFontRecord[],
): Promise<FontCheck> {
  if (bytes.byteLength > MAX_FONT_BYTES) return { ok: false, ...newReason('errors.fontLarge') }
  const reading = await libraryPorts.readFontFile(bytes)
  if (!reading.ok) return reading
  try {
    // A second test by the browser itself, as a file can be readable and still not be drawable.
    // The face is not added to the document, so its name does not matter.
    await new FontFace('Imported font', bytes).load()
  } catch {
    return { ok: false, ...newReason('errors.fontDamaged') }
  }
  const sha256 = await graphicBytesFingerprint(new Uint8Array(bytes))
  const file = { sha256, size: bytes.byteLength, fileName, importedAt: Date.now() }
  return admitFont(reading.face, file, fonts)
}

/**
 * Tests go from the project's limit to the single face: the number of fonts, equal bytes, a usable
 * record, then a clash with a stored face.
 */
export function admitFont(
  face: ReadFont,
  file: Omit<ImportedFontRecord, keyof ReadFont>,
  fonts: readonly ImportedFontRecord[],
): FontCheck {
  const refuse = (reason: Reason): FontCheck => ({ ok: false, ...reason })
  if (fonts.length >= MAX_FONTS) return refuse(newReason('errors.fontCount', { count: MAX_FONTS }))
  // The hash decides, so the same file under another name is refused too.
  if (fonts.some(({ sha256 }) => sha256 === file.sha256)) {
    return refuse(newReason('errors.fontKnown'))
  }
  const font = normalizeImportedFont({ ...face, ...file })
  if (!font) return refuse(newReason('errors.fontUnread'))
  // Two weight ranges overlap when each starts before the other ends. A stored 400–700 clashes
  // with a new 600, while a stored 400 and a new 700 of the same family and style can live
  // together.
  const same = fonts.find(
    ({ family, style, weight }) =>
      family === font.family &&
      style === font.style &&
      weight.min <= font.weight.max &&
      weight.max >= font.weight.min,
  )
  return same ? refuse(newReason('errors.fontFaceKnown', { name: faceName(same) })) : { ok: true, font }
}

/** The record as it is stored; null when no project can hold it. */
function normalizeImportedFont(value: unknown): ImportedFontRecord | null {
  if (!isRecord(value)) return null
  const { sha256, size, format, style, axes, features, importedAt } = value as Partial<ImportedFontRecord>
  const license = isRecord(value.license) ? value.license : {}
  const family = cleanText(value.family, MAX_NAME_LENGTH)
  // A font for which no file name can be formed is refused. This is why `addFonts` may rely on
  // `fontFileName` for a font that passed.
  const storedName = typeof format === 'string' && sha256 && fontFileName({ sha256, format })
  if (!storedName || !family || license.embedding === 'restricted') return null
  if (!isNumber(size) || size < 1 || size > MAX_FONT_BYTES) return null

  // No length limit is set here, since the name still goes through `cleanFileName`. If nothing is
  // left of it, the family and the extension of the stored file take its place.
  const givenName = cleanText(value.fileName, Number.POSITIVE_INFINITY)
  const [url, copyright] = [license.url, license.copyright].map((text) => cleanText(text, MAX_NOTE_LENGTH))
  const cleanAxes = listOf(axes).flatMap(cleanAxis)
  const cleanFeatures = cleanFeatureList(features)
  return {
    sha256,
    size,
    format,
    fileName: cleanFileName(givenName || `${family}${splitFileName(storedName).extension}`),
    family,
    style: style === 'italic' ? 'italic' : 'normal',
    weight: cleanWeight(value.weight),
    ...(cleanAxes.length > 0 && { axes: cleanAxes }),
    ...(cleanFeatures.length > 0 && { features: cleanFeatures }),
    license: {
      embedding: textOr(license.embedding, 'installable'),
      ...(url && { url }),
      ...(copyright && { copyright }),
    },
    importedAt: numberOr(importedAt, 0),
  }
}

/** The file of an embedded font; null when it is gone. */
export async function readProjectFont(
  projectId: string,
  font: ImportedFontRecord,
): Promise<Uint8Array | null> {
  // A record without a valid file name ends in null as well, with no attempt to read.
  const name = fontFileName(font)
  const path = name && projectPath(projectId, 'fonts', name)
  const file = path && (await readWorkspaceFile(currentWorkspaceRoot(), path))
  return file ? new Uint8Array(await file.arrayBuffer()) : null
}

async function addFonts(
  files: readonly File[],
  projectId: string,
  guard: EditGuard,
  { added, failed }: FontImport,
): Promise<void> {
  const root = currentWorkspaceRoot()
  // Made without the guard on purpose for the final save: a cancelled import must still record the
  // fonts whose files are already written.
  const workspace = workspaceFileScope(root)
  const stored = (await getProject(projectId))?.fonts ?? []
  const assertCurrent = () => {
    guard.assertCurrent()
    if (!isOpen(projectId)) throw new DOMException('Project changed', 'AbortError')
  }
  try {
    for (const file of files) {
      assertCurrent()
      // Includes the fonts added in this run, so a file that was picked twice is refused the
      // second time.
      const check = await checkPickedFile(file, [...stored, ...added])
      if (!check.ok) {
        failed.push({ fileName: file.name, ...reasonOf(check) })
        continue
      }
      // Checking a font takes time, in which the project may have been closed.
      assertCurrent()
      const { font, bytes } = check
      const path = projectPath(projectId, 'fonts', fontFileName(font)!)
      await writeWorkspaceFile(root, path, bytes, workspaceFileScope(root, { assertCurrent }))
      // Listed as soon as its file is written and before it is registered, so a failure to
      // register does not leave a file without a record.
      added.push(font)
      if (isOpen(projectId)) await libraryPorts.registerFontFace(font, bytes)
    }
  } finally {
    // Runs after an error too. Only the workspace has to be current here, not the guard or the
    // open project.
    if (added.length > 0) {
      const fonts = [...stored, ...added]
      await updateProject(projectId, { fonts }, { assertCurrent: workspace.assertCurrent })
      // The store may show another project by now, which must not receive these fonts.
      if (isOpen(projectId)) CurrentProjectStore.getState().updateProject({ fonts })
    }
  }
}

async function checkPickedFile(
  file: File,
  fonts: readonly ImportedFontRecord[],
): Promise<{ ok: true; font: ImportedFontRecord; bytes: ArrayBuffer } | ({ ok: false } & Reason)> {
  // Tested on the file before it is read into memory. `checkFontFile` tests again for callers that
  // have only the bytes.
  if (file.size > MAX_FONT_BYTES) return { ok: false, ...newReason('errors.fontLarge') }
  const bytes = await file.arrayBuffer().catch(() => null)
  if (!bytes) return { ok: false, ...newReason('errors.fontUnread') }
  const check = await checkFontFile(bytes, file.name, fonts)
  return check.ok ? { ...check, bytes } : check
}

function isOpen(projectId: string): boolean {
  return CurrentProjectStore.getState().currentProject?.id === projectId
}

/**
 * For example `Example Sans 100–900 italic`, or `Example Sans 400` when both ends are equal.
 */
function faceName({ family, style, weight: { min, max } }: ImportedFontRecord): string {
  const weight = min === max ? min : `${min}–${max}`
  return `${family} ${weight}${style === 'italic' ? ' italic' : ''}`
}

function cleanWeight(value: unknown): ImportedFontRecord['weight'] {
  const { min: low, max: high } = isRecord(value) ? value : {}
  // Without any weight the result is 400 to 400. The upper end starts from the lower one, so the
  // range cannot be reversed.
  const min = numberOr(low, 400, [1, MAX_WEIGHT])
  return { min, max: numberOr(high, min, [min, MAX_WEIGHT]) }
}

/**
 * Answers a list of one axis or none, so that `flatMap` drops the unusable ones.
 */
function cleanAxis(value: unknown): NonNullable<ImportedFontRecord['axes']> {
  if (!isRecord(value) || !isTag(value.tag)) return []
  const { tag, min, max, default: initial } = value
  if (!isNumber(min) || !isNumber(max) || min > max) return []
  const name = cleanText(value.name, MAX_NAME_LENGTH)
  return [{ tag, min, max, default: numberOr(initial, min, [min, max]), ...(name && { name }) }]
}

function cleanFeatureList(value: unknown): NonNullable<ImportedFontRecord['features']> {
  const features = new Map<string, { tag: string; name?: string }>()
  for (const feature of listOf(value)) {
    if (!isRecord(feature) || !isTag(feature.tag)) continue
    const name = cleanText(feature.name, MAX_NAME_LENGTH)
    // Of two features with one tag the later wins. Sorting then makes the stored list independent
    // of the order in the file.
    features.set(feature.tag, { tag: feature.tag, ...(name && { name }) })
  }
  return [...features.values()].sort((a, b) => (a.tag < b.tag ? -1 : 1))
}

function listOf(value: unknown): readonly unknown[] {
  return Array.isArray(value) ? value : []
}

function isTag(value: unknown): value is string {
  // Exactly four printable ASCII characters, spaces included.
  return typeof value === 'string' && /^[ -~]{4}$/.test(value)
}

/** Without characters that would hide or turn the text around them. */
function cleanText(value: unknown, maxLength: number): string {
  if (typeof value !== 'string') return ''
  // A whole run becomes one space, so words on two lines do not grow together. The second trim
  // below is for a cut that falls right after a space.
  const plain = value.replace(/[\p{Cc}\p{Bidi_Control}\s]+/gu, ' ').trim()
  return plain.slice(0, maxLength).trim()
}
