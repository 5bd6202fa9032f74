/*
 * Brings files from outside into the workspace or a project: media, fonts, and whole page
 * projects. importFile chooses the way from the options and the file's name. A medium is staged,
 * repaired if it is a drawing that needs it, probed in a local page and then committed, or rolled
 * back if a step fails. A font is checked in a page, stored beside the project and then recorded
 * in it. The import of a page project sends its sounds down the same way as media, then builds a
 * timeline and writes a new project.
 */
import { readFile } from 'node:fs/promises'
import { basename, dirname } from 'node:path'
import type { Attribution } from '@quobrix/desktop-bridge/toolbelt'
import type { ImportedFontRecord, Project } from '@/document/records'
import { MAX_SVG_BYTES, repairSvg } from '@/storage/intake/svg-file'
import type { MediaMetadata } from '@/storage/records'
import { callPage, checkedAnswer, taskError, withLocalPage } from './engine-calls'
import { readBytes, writeProject } from './files'
import { CliError } from './lib/cli-error'
import { jsonOption, numberOption, type Options, type ParsedCommand } from './lib/engine-cli'
import { FONT_FILE } from './lib/engine-verbs'
import {
  atomicWriteFile,
  commitStagedMedia,
  rollbackStagedMedia,
  stageLocalMedia,
} from './lib/lifecycle-store'
import { withScratchFolder } from './lib/scratch-folder'
import { type MediaUrlOf, projectFontFile } from './lib/workspace'
import { projectToEdit, required, requiredWorkspace } from './project-edits'
import type { Page, ProbedFile, StagedMedia } from './records'

/**
 * Counts the raw bytes. The base64 text handed to the page is a third longer: about 43 MB for a
 * font of 32 MB.
 */
const MAX_FONT_BYTES = 32 * 1024 ** 2

/** Brings a medium into the library or a font into the project. */
export async function importFile(parsed: ParsedCommand): Promise<object> {
  // This option goes first: a file named beside it is not looked at.
  if (parsed.options.hyperframes !== undefined) return importHyperframesProject(parsed)
  const { file } = parsed.positional
  if (file === undefined) throw new CliError('usage', 'engine import needs <file>, or --hyperframes <dir>.')
  // Fonts are told by their name alone; whatever doesn't match is treated as a medium.
  if (FONT_FILE.test(file)) return importFont(file, parsed)
  const { options } = parsed
  return importMedia(file, options, jsonOption(options, 'attribution') as Attribution | undefined)
}

/** A medium into the library of the workspace. */
export async function importMedia(
  file: string,
  options: Options,
  attribution?: Attribution,
): Promise<object> {
  const workspace = requiredWorkspace(options)
  try {
    // As a function, this waits until addToLibrary has staged the file, so no page is asked for
    // when staging fails.
    const probe = (staged: StagedMedia) =>
      withLocalPage(options, workspace, (page, mediaUrlOf) => probeMedium(page, mediaUrlOf, staged))
    const { metadata, notes: changes = [] } = await addToLibrary(workspace, file, probe, attribution)
    const notes = [...changes, ...leftOut(metadata)]
    // The part before the slash: 'image/svg+xml' gives 'image'.
    const kind = metadata.mimeType.split('/')[0]
    return {
      assetId: metadata.id,
      fileName: metadata.fileName,
      mimeType: metadata.mimeType,
      width: metadata.width,
      height: metadata.height,
      duration: metadata.duration,
      fps: metadata.fps,
      // The record of a sound tells its codec as that of the file.
      ...(kind !== 'image' && { hasAudio: kind === 'audio' || metadata.audioCodec !== undefined }),
      ...(notes.length > 0 && { notes }),
    }
  } catch (error) {
    throw taskError(error)
  }
}

function leftOut(metadata: MediaMetadata): string[] {
  // Where the record has no audioCodec, the sound's note names the codec of the file.
  const { codec, audioCodec = codec, audioCodecSupported, videoCodecSupported } = metadata
  const note = (what: string, name: string, readable: string) =>
    `Its ${what} (${name}) can't be decoded here: films leave it out. Save it with ${readable} and import that.`
  // Only an explicit false gives a note; where the record holds no verdict, nothing is said. A
  // film can get both notes.
  return [
    ...(videoCodecSupported === false ? [note('picture', codec, 'H.264')] : []),
    ...(audioCodecSupported === false ? [note('sound', audioCodec, 'AAC')] : []),
  ]
}

/** Either the whole medium with its record is in the library afterwards, or nothing of it. */
async function addToLibrary(
  workspace: string,
  file: string,
  probe: (staged: StagedMedia) => Promise<ProbedFile>,
  attribution?: Attribution,
): Promise<Pick<ProbedFile, 'metadata' | 'notes'>> {
  // Stands before the try: if staging itself fails, there is no staged medium to roll back.
  const staged = await stageLocalMedia(workspace, file)
  try {
    const repaired = await repairDrawing(staged)
    const probed = await probe(repaired)
    // Commits the repaired record, as its fileSize matches what is on disk by now.
    const { metadata } = await commitStagedMedia(repaired, probed, { workspace, attribution })
    return { metadata, notes: probed.notes }
  } catch (error) {
    // The record from before the repair serves here, since a repair overwrites the same target
    // under the same id. The first error is passed on afterwards.
    await rollbackStagedMedia(staged)
    throw error
  }
}

/** A drawing that browsers would not show as it is becomes one that they do, as in the editor. */
async function repairDrawing(staged: StagedMedia): Promise<StagedMedia> {
  const { mimeType, fileSize, target } = staged
  // A drawing above the limit is not read into memory, but goes on unrepaired.
  if (mimeType !== 'image/svg+xml' || fileSize > MAX_SVG_BYTES) return staged
  const repaired = repairSvg(await readFile(target))
  if (repaired === null) return staged
  const bytes = Buffer.from(repaired)
  await atomicWriteFile(target, bytes)
  // The size is that of the encoded bytes, not of the string, which is shorter wherever a
  // character takes more than one byte.
  return { ...staged, fileSize: bytes.length }
}

async function probeMedium(
  page: Page,
  mediaUrlOf: MediaUrlOf,
  { id, target, mimeType }: StagedMedia,
): Promise<ProbedFile> {
  // The page gets a URL made from the id, not a path. The file name is that of the staged target,
  // not of the file that was named.
  const request = { url: mediaUrlOf(id), fileName: basename(target), mimeType }
  return checkedAnswer(await callPage(page, 'probeMedia', request)) as unknown as ProbedFile
}

/** Makes a new project that plays a page project, with its sounds as clips. */
async function importHyperframesProject({ options }: ParsedCommand): Promise<object> {
  // Both options are asked for before any work starts.
  const [folder, out] = [required(options, 'hyperframes'), required(options, 'out')]
  const workspace = requiredWorkspace(options)
  const fps = numberOption(options, 'fps', 30)
  const run = async (workDir: string) => {
    // Loaded only here, so the import of a medium or a font doesn't load this module.
    const { assertHyperframesProject, importHyperframes, importedTimeline } = await import(
      './lib/hyperframes-import'
    )
    // Checks the folder before the framework is looked up and a page is asked for.
    assertHyperframesProject(folder)
    const { hyperframesPackage } = await import('./lib/hyperframes')
    const framework = await hyperframesPackage()
    return await withLocalPage(options, workspace, async (page, mediaUrlOf) => {
      // Uses the page that is open already, so a project with many sounds needs no further one.
      // The duration comes from the probe and goes back to the importer with the id.
      const importAudio = async (file: string) => {
        const probe = (staged: StagedMedia) => probeMedium(page, mediaUrlOf, staged)
        const { metadata } = await addToLibrary(workspace, file, probe)
        return { mediaId: metadata.id, duration: metadata.duration }
      }
      const imported = await importHyperframes(folder, { workspace, fps, workDir, importAudio, framework })
      const { projectId, name, width, height, durationFrames, scene, sounds, checks } = imported
      const { tracks, items, keyframes } = importedTimeline(imported)
      const created = await callPage(page, 'createProject', { id: projectId, name, width, height, fps })
      const timeline = { tracks, items, transitions: [], keyframes }
      // The spread keeps what createProject filled in and replaces only the timeline, which is
      // then normalized together with the rest.
      const project = await callPage(page, 'normalizeProject', { ...(created as Project), timeline })
      return {
        out: await writeProject(out, project as Project),
        projectId,
        durationFrames,
        width,
        height,
        scene: scene.revision,
        sounds: sounds.length,
        ...(checks.length > 0 && { checks }),
      }
    })
  }
  // The catch stands outside the scratch folder's call, so failures in making that folder are
  // converted as well.
  return withScratchFolder('hyperframes', run).catch((error: unknown) => {
    throw taskError(error)
  })
}

async function importFont(file: string, { options }: ParsedCommand): Promise<object> {
  const { project, out, write } = projectToEdit(options)
  const bytes = readBytes(file, 'Font file')
  if (bytes.length > MAX_FONT_BYTES) {
    throw new CliError('invalid_input', 'This font is too large to embed (the limit is 32 MB).')
  }
  const { fonts = [] } = project
  const url = `data:application/octet-stream;base64,${bytes.toString('base64')}`
  try {
    // No workspace is passed, as the font travels in the request itself. The project's present
    // fonts go along for the page's check.
    const checked = await withLocalPage(options, undefined, (page) =>
      callPage(page, 'checkFontFile', { url, fileName: basename(file), fonts }),
    )
    const font = acceptedFont(checked, file)
    // The font file is written before the project that names it. If the second write fails, a
    // spare file is left, but no project that refers to a missing font.
    await atomicWriteFile(projectFontFile(dirname(out), font)!, bytes)
    const { family, style, weight, format, sha256, license } = font
    return {
      out: await write({ ...project, fonts: [...fonts, font] }),
      font: { family, style, weight, format, sha256, license },
    }
  } catch (error) {
    throw taskError(error)
  }
}

/**
 * A refusal by the page becomes invalid_input under the font's file name, so the user learns which
 * file was turned down.
 */
function acceptedFont(answer: unknown, file: string): ImportedFontRecord {
  try {
    return checkedAnswer(answer).font as ImportedFontRecord
  } catch (error) {
    throw new CliError('invalid_input', `${basename(file)}: ${(error as Error).message}`)
  }
}
