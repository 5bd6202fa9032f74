import { basename, dirname } from 'node:path'
import type { Attribution } from '@quobrix/desktop-bridge/toolbelt'
import type { ImportedFontRecord } from '@/document/records'
import { callPage, checkedAnswer, taskError, withLocalPage, workspaceOf } from './engine-calls'
import { readBytes } from './files'
import { CliError, jsonOption, type ParsedCommand } from './lib/engine-cli'
import { FONT_FILE } from './lib/engine-verbs'
import {
  atomicWriteFile,
  commitStagedMedia,
  rollbackStagedMedia,
  stageLocalMedia,
} from './lib/lifecycle-store'
import { projectFontFile } from './lib/workspace'
import { missing } from './missing'
import { projectToEdit, required } from './project-edits'
import type { HarnessApi } from './records'

type ProbeAnswer = Awaited<ReturnType<HarnessApi['probeMedia']>>

const MAX_FONT_BYTES = 32 * 1024 ** 2

export const importHyperframesProject = missing('import page projects')

/** Brings a medium into the library or a font into the project. */
export async function importFile(parsed: ParsedCommand): Promise<object> {
  if (parsed.options.hyperframes !== undefined) return importHyperframesProject()
  const { file } = parsed.positional
  if (file === undefined) throw new CliError('usage', 'engine import needs <file>, or --hyperframes <dir>.')
  return FONT_FILE.test(file) ? importFont(file, parsed) : importMedia(file, parsed)
}

/** Either the whole medium with its record is in the library afterwards, or nothing of it. */
async function importMedia(file: string, { options }: ParsedCommand): Promise<object> {
  required(options, 'workspace')
  const workspace = workspaceOf(options)!
  const staged = await stageLocalMedia(workspace, file).catch((error: unknown) => {
    throw taskError(error)
  })
  try {
    const { id, target, mimeType } = staged
    const probe = await withLocalPage(options, workspace, (page, mediaUrlOf) =>
      callPage(page, 'probeMedia', { url: mediaUrlOf(id), fileName: basename(target), mimeType }),
    )
    const attribution = jsonOption(options, 'attribution') as Attribution | undefined
    const { metadata } = await commitStagedMedia(staged, probe as ProbeAnswer, { workspace, attribution })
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
    }
  } catch (error) {
    await rollbackStagedMedia(staged)
    throw taskError(error)
  }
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
    const checked = await withLocalPage(options, undefined, (page) =>
      callPage(page, 'checkFontFile', { url, fileName: basename(file), fonts }),
    )
    const font = acceptedFont(checked)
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

function acceptedFont(answer: unknown): ImportedFontRecord {
  try {
    return checkedAnswer(answer).font as ImportedFontRecord
  } catch (error) {
    throw new CliError('invalid_input', (error as Error).message)
  }
}
