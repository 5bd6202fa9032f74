/*
 * Copies files from the person's disk into the project as resources for a scene. Approval comes
 * first, then the picker, and then count, total size and type are checked for all files before the
 * first one is stored. The result lists references that the scene can declare.
 */
import type { GraphicResourceReference } from '@quobrix/agent-core/graphics/records'
import type { ToolCall } from '@quobrix/agent-core/tools/catalogue'
import { lastOf } from '@/base/known-entries'
import { refuseInvalid, ToolCallError } from '@/executor/core/errors'
import { fact } from '@/executor/core/facts'
import type { HandlerContext, ToolResult } from '@/executor/records'
import { showFilePicker } from '@/storage/library/file-picker'
import { putGraphicResource } from './graphic-resources'
import { refusingMistakes } from './requested-source'

const MAX_BYTES = 128 * 1024 * 1024
const MAX_NAME = 200

/**
 * The type goes by the extension alone. Several extensions may share one type, as jpg and jpeg do.
 */
const MIME_TYPES: Readonly<Record<string, GraphicResourceReference['mimeType']>> = {
  png: 'image/png',
  jpg: 'image/jpeg',
  jpeg: 'image/jpeg',
  webp: 'image/webp',
  svg: 'image/svg+xml',
  woff2: 'font/woff2',
  woff: 'font/woff',
  ttf: 'font/ttf',
  otf: 'font/otf',
  js: 'text/javascript',
  mjs: 'text/javascript',
  css: 'text/css',
  json: 'application/json',
  gltf: 'model/gltf+json',
  glb: 'model/gltf-binary',
  wasm: 'application/wasm',
  bin: 'application/octet-stream',
  ktx2: 'application/octet-stream',
  hdr: 'application/octet-stream',
}

/** Lets the person pick the files that a scene needs, and keeps them in the project. */
export async function importGraphicResources(
  { args: { maxFiles }, scope }: ToolCall<'import_graphic_resources'>,
  context: HandlerContext,
): Promise<ToolResult> {
  await context.approve({
    summary: 'Choose files for a graphic scene',
    details: [
      fact(
        'pick',
        `Choose up to ${maxFiles} fonts, pictures, models, scripts or data files, 128 MiB in all. Only files selected in the picker are read.`,
      ),
      'Copies them into this project workspace for the scene to use. No timeline change, upload or paid work.',
    ],
  })
  const guard = { signal: context.signal, assertCurrent: context.assertScope }
  // The picker can allow one file or many but not a certain number, so the count is checked again
  // below.
  const handles = await showFilePicker(acceptedFiles(), { multiple: maxFiles > 1 })
  const files = await Promise.all(handles.map((handle) => handle.getFile()))
  // The person may take long over the dialog, and the scope may have changed by then.
  guard.assertCurrent()
  if (files.length === 0) throw new ToolCallError('denied', 'No file was chosen. Nothing was imported.')
  if (files.length > maxFiles) refuseInvalid(`Choose up to ${maxFiles} files. Nothing was imported.`)
  // Sizes are known without reading the contents, so too large a choice is refused before any
  // bytes are loaded.
  if (files.reduce((sum, { size }) => sum + size, 0) > MAX_BYTES) {
    refuseInvalid('These files are over 128 MiB together. Nothing was imported.')
  }
  // Goes through all files before the loop stores any, so one unknown extension really means that
  // nothing was imported.
  const wanted = files.map((file) => ({ file, mimeType: mimeTypeOf(file) }))
  const names = resourceNames(files)
  const resources: GraphicResourceReference[] = []
  for (const [at, { file, mimeType }] of wanted.entries()) {
    const bytes = new Uint8Array(await file.arrayBuffer())
    const resource = { name: names[at]!, mimeType, bytes }
    // Names were made in the order of the files, so the same index fits both.
    resources.push(await refusingMistakes(guard, putGraphicResource(scope.projectId, resource, guard)))
  }
  return {
    summary: `Copied ${resources.length} file${resources.length > 1 ? 's' : ''} into the project. Declare them as the scene's resources.`,
    data: { resources },
  }
}

/**
 * Turns the table round for the picker: image/jpeg gets both .jpg and .jpeg.
 */
function acceptedFiles(): Record<string, string[]> {
  const accept: Record<string, string[]> = {}
  for (const [extension, type] of Object.entries(MIME_TYPES)) {
    accept[type] = [...(accept[type] ?? []), `.${extension}`]
  }
  return accept
}

function mimeTypeOf({ name }: File): GraphicResourceReference['mimeType'] {
  // Takes what follows the last dot, in lower case, so photo.final.PNG counts as png. A name
  // without a dot is looked up whole.
  return (
    MIME_TYPES[lastOf(name.split('.')).toLowerCase()] ??
    refuseInvalid(`${name} is of no kind that scenes use. Nothing was imported.`)
  )
}

/** As scenes may name them, each once. */
function resourceNames(files: readonly File[]): string[] {
  const taken = new Set<string>()
  return files.map(({ name }) => {
    // Each run of other characters becomes one dash, so Grüße.png turns into Gr-e.png. Leading
    // dots go, and a long name is cut at its front to keep the extension.
    const plain = name
      .replace(/[^\w@.-]+/g, '-')
      .replace(/^\.+/, '')
      .slice(-MAX_NAME)
    let free = plain
    // A second a.png becomes 2-a.png and a third 3-a.png; a number in front leaves the extension
    // intact.
    for (let count = 2; taken.has(free); count++) free = `${count}-${plain}`
    taken.add(free)
    return free
  })
}
