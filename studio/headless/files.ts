/*
 * Reads and writes the files that commands name: text, JSON, projects and pictures. What callers
 * read comes through readBytes, which refuses pipes and devices and turns failures into errors for
 * the command line; JSON is parsed after that, and a project must also be an object. What they
 * write is resolved to an absolute path and goes to writeNamedFile, which looks at what is there
 * already and chooses how to replace it.
 */
import { existsSync, readFileSync, realpathSync, statSync, writeFileSync } from 'node:fs'
import { dirname, extname, resolve } from 'node:path'
import type { Project } from '@/document/records'
import { CliError } from './lib/cli-error'
import { inlineJson, pictureReceipt } from './lib/engine-cli'
import { readFailure, towards } from './lib/file-failures'
import { isMissingPath } from './lib/http-security'
import { atomicWriteFile, jsonBytes } from './lib/lifecycle-store'
import { copyProjectFontFiles } from './lib/workspace'

type WriteOptions = Parameters<typeof atomicWriteFile>[2]

const PICTURE_TYPES: ReadonlyMap<string, string> = new Map([
  ['.png', 'image/png'],
  ['.jpg', 'image/jpeg'],
  ['.jpeg', 'image/jpeg'],
  ['.webp', 'image/webp'],
])

export function readText(file: string, label: string): string {
  return readBytes(file, label).toString('utf8')
}

export function readBytes(file: string, label: string): Buffer {
  try {
    assertNoPipe(file)
    return readFileSync(file)
  } catch (error) {
    // A missing file gets its own code, so that callers can tell it from one that is there but
    // can't be read.
    if (isMissingPath(error)) throw new CliError('not_found', `${label} not found: ${file}`)
    throw readFailure(error, file)
  }
}

/** The argument is a file, or the JSON itself. */
export function readJson(argument: string, label: string): unknown {
  // Undefined means that the argument names a file. Only then is the name passed on, so that a
  // syntax error can tell which file to mend.
  const json = inlineJson(argument, existsSync)
  return json === undefined ? parseJson(readText(argument, label), label, argument) : parseJson(json, label)
}

export function readProject(argument: string, label = 'Project'): Project {
  return projectOf(readJson(argument, label), label)
}

/** The text of a file, or the JSON that a command was given. */
export function parseProject(text: string, file?: string): Project {
  return projectOf(parseJson(text, 'Project', file), 'Project')
}

function parseJson(text: string, label: string, file?: string): unknown {
  try {
    return JSON.parse(text)
  } catch (error) {
    const reason = `is not valid JSON: ${(error as Error).message}`
    throw new CliError(
      'invalid_input',
      file === undefined
        ? `${label} ${reason}`
        : `${label} ${file} ${reason}. Mend that place, or take an earlier copy of the file.`,
    )
  }
}

function projectOf(project: unknown, label: string): Project {
  // typeof answers 'object' for null and for arrays too, so both are ruled out by hand. Nothing
  // inside is checked: {} passes as a project.
  if (typeof project === 'object' && project !== null && !Array.isArray(project)) return project as Project
  throw new CliError('invalid_input', `${label} is not a project: it has to be a JSON object.`)
}

/** Answers the absolute path. */
export async function writeJson(file: string, value: unknown, options?: WriteOptions): Promise<string> {
  const path = resolve(file)
  await writeNamedFile(path, jsonBytes(value), options)
  return path
}

/** A link stays one, and whoever could read the file still can. */
async function writeNamedFile(path: string, bytes: Uint8Array, options: WriteOptions): Promise<void> {
  assertNamesFile(path)
  // statSync follows links, so this describes the file that a link leads to.
  const previous = statSync(path, { throwIfNoEntry: false })
  if (!previous) return atomicWriteFile(path, bytes, options)
  if (!previous.isFile()) return writeFileSync(path, bytes) // a move would replace /dev/null itself
  // Moving a new file onto the link would replace the link, hence the real path. The mask drops
  // the bits for the kind of file: 0o100640 becomes 0o640. The mode stands after the spread, so it
  // wins over one in the options.
  await atomicWriteFile(realpathSync(path), bytes, { ...options, mode: previous.mode & 0o777 })
}

/** A pipe would keep whoever writes waiting for a reader. */
export function assertNamesFile(path: string): void {
  const place = towards(path, () => statSync(path, { throwIfNoEntry: false }))
  // A slash at the end means a folder even where nothing exists yet.
  const isFolder = place?.isDirectory() || /[\\/]$/.test(path)
  const kind = isFolder ? 'folder' : place?.isFIFO() && 'pipe'
  if (kind) throw new CliError('invalid_input', `${path} is a ${kind}. Name a file.`)
}

/** Whoever reads one may wait for ever. */
export function assertNoPipe(file: string): void {
  const place = statSync(file, { throwIfNoEntry: false })
  // A missing file passes, and the read that follows reports it. A folder passes too, as reading
  // one fails at once instead of waiting.
  if (!place || place.isFile() || place.isDirectory()) return
  throw new CliError('invalid_input', `${file} could not be read: it is no file, but a pipe or a device.`)
}

/** The embedded fonts come along from the folder of the project that it was made of. */
export async function writeProject(
  file: string,
  project: Project,
  source?: string,
  options?: WriteOptions,
): Promise<string> {
  const path = await writeJson(file, project, options)
  // For a source a/film.json and a file b/film.json, fonts go from a to b. Without a source none
  // are copied.
  if (source !== undefined) copyProjectFontFiles(project, dirname(resolve(source)), dirname(path))
  return path
}

export async function writePng(
  file: string,
  dataUrl: string,
): Promise<{ out: string } & ReturnType<typeof pictureReceipt>> {
  const path = resolve(file)
  // The base64 text begins after the first comma. Without a comma indexOf gives -1, so the slice
  // starts at 0 and takes the whole string.
  const bytes = Buffer.from(dataUrl.slice(dataUrl.indexOf(',') + 1), 'base64')
  // writeNamedFile checks this again, but the read of the old picture comes first and would wait
  // on a pipe.
  assertNamesFile(path)
  // The old bytes have to be read before the write replaces them, as the receipt is made from
  // both.
  const previous = readIfThere(path)
  await writeNamedFile(path, bytes, { mode: 0o666 })
  return { out: path, ...pictureReceipt(bytes, previous) }
}

function readIfThere(file: string): Buffer | undefined {
  try {
    return readFileSync(file)
  } catch (error) {
    if (isMissingPath(error)) return undefined
    throw error
  }
}

export function imageDataUrl(file: string, label: string): string {
  // The ending alone decides the type, in either case: PHOTO.JPG counts as image/jpeg. The content
  // is not looked at.
  const type = PICTURE_TYPES.get(extname(file).toLowerCase())
  if (!type) throw new CliError('invalid_input', `${label} must be a PNG, JPEG or WebP file.`)
  return `data:${type};base64,${readBytes(file, label).toString('base64')}`
}
