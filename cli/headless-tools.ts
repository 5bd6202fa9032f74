import { existsSync } from 'node:fs'
import { dirname, resolve } from 'node:path'
import { findRow } from '@quobrix/agent-core/commands/command-rows'
import { kebabCase } from '@quobrix/agent-core/commands/flags'
import { isSoundContainer } from '@quobrix/agent-core/export-formats'
import type { SourceSeconds } from '@quobrix/agent-core/fields'
import type { ToolArgs } from '@quobrix/agent-core/tools/catalogue'
import type { ToolName } from '@quobrix/agent-core/tools/names'
import { FONT_FILE } from '@/headless/lib/engine-verbs'
import { loadProjectFile } from '@/headless/lib/workspace'
import type { RenderWarning } from '@/headless/records'
import { cleanFileName } from '@/storage/workspace/paths'

export type GivenArgs = Readonly<Record<string, unknown>>

/** The words of one engine command. */
type EngineWords = string[]

/** What a tool call runs: one command, or one for each file that it brings in. */
export type EngineWork =
  | {
      words: EngineWords
      warnings?: RenderWarning[]
      /** What the command answers, in the fields that the tool has in the editor. */
      asInEditor?(result: Record<string, unknown>): object
    }
  | { imports: EngineWords[] }
  /** One of the agent's tools, which answers as it does in the editor. */
  | { call: EngineWords }

/** Nothing for a call that the engine has no command of its own for. */
type ToolRow = (args: GivenArgs, project: string) => EngineWork | undefined

/** They hang on the person, the window or the account. */
const EDITOR_ONLY: ReadonlySet<ToolName> = new Set<ToolName>([
  'ask_user',
  'request_agent_access',
  'read_pointed_targets',
  'import_graphic_resources',
  'import_folder',
  'relink_asset',
  'select_clips',
  'seek_to',
  'get_edit_history',
  'undo_edit',
  'redo_edit',
  'export_project_bundle',
  'preview_timeline',
  'get_export_job',
  'cancel_export',
  'inspect_export',
  'list_generation_models',
  'generate_media',
  'generate_voiceover',
  'search_stock',
  'import_stock',
  'analyze_media',
])

/** These run without a project. */
export const NO_PROJECT: ReadonlySet<ToolName> = new Set<ToolName>([
  'describe_properties',
  'list_caption_styles',
  'list_finishing_options',
  'make_music',
])

export function needsNoProject(words: readonly string[]): boolean {
  const found = findRow(words)
  return found !== null && NO_PROJECT.has(found.row.tool)
}

/** What they find where there is none. */
const EMPTY_PROJECT = JSON.stringify({
  id: 'none',
  name: '',
  metadata: { width: 1920, height: 1080, fps: 30 },
})

/** What the engine runs for a call, on Main or in the named sequence; nothing for one that needs the editor. */
export function headlessWork(
  tool: ToolName,
  args: GivenArgs,
  project = EMPTY_PROJECT,
  sequence?: string,
): EngineWork | undefined {
  const work = sequence === undefined ? HEADLESS.get(tool)?.(args, project) : undefined
  if (work || EDITOR_ONLY.has(tool) || MAIN_ONLY.has(tool)) return work
  const place = [...inPlace(project), ...flag('sequence', sequence)]
  return { call: ['tool', tool, JSON.stringify(args), ...place] }
}

/** They write files, which the engine does for Main. */
export const MAIN_ONLY: ReadonlySet<ToolName> = new Set<ToolName>([
  'export_project',
  'import_assets',
  'import_fonts',
  'transcribe_media',
])

const SPOKEN_WORDS_ONLY =
  'On a project file captions have the words as they are spoken: leave the output mode out, or open the project in Quobrix to translate them.'

/** The engine's own commands for tools. */
const HEADLESS: ReadonlyMap<ToolName, ToolRow> = new Map<ToolName, ToolRow>([
  ['read_project', (_, project) => ({ words: ['source', project] })],
  [
    'read_project_snapshot',
    (args, project) => ({ words: ['source', project, ...flags(args, 'atFrame', 'offset', 'limit')] }),
  ],
  [
    'verify_video',
    ({ brief = {}, ...args }, project) => {
      const { durationSeconds, ...rest } = brief as GivenArgs
      const wanted = [...flag('duration', durationSeconds), ...flags(rest, 'kind', 'colors')]
      return { words: ['verify', project, ...wanted, ...flags(args, 'safeArea', 'waivers')] }
    },
  ],
  ['describe_properties', (args) => ({ words: ['docs', 'properties', ...flags(args, 'itemType')] })],
  [
    'make_music',
    ({ durationSeconds: duration, ...args }) => ({
      words: [
        ...['music', 'make', ...flags(args, 'style'), ...flag('duration', duration)],
        ...flags(args, 'bpm', 'energy', 'ending', 'seed'),
      ],
      asInEditor: ({ assetId, ...music }) => ({ asset: { assetId }, ...music }),
    }),
  ],
  [
    'add_captions',
    ({ itemIds, recipeId, language, outputMode = 'native', ...args }, project) => {
      if (outputMode !== 'native') throw new Error(SPOKEN_WORDS_ONLY)
      const wanted = [...flag('ids', itemIds), ...flag('style', recipeId), ...flags(args, 'trackId')]
      return { words: ['captions', ...inPlace(project), ...wanted, ...flag('language', language)] }
    },
  ],
  [
    'transcribe_media',
    ({ target, sourceRange, ...args }) => {
      const { assetId } = target as { assetId?: string }
      if (assetId === undefined) return undefined
      const { startSeconds, endSeconds } = (sourceRange ?? {}) as Partial<SourceSeconds>
      const range = sourceRange === undefined ? [] : ['--source-range', `${startSeconds},${endSeconds}`]
      return { words: ['transcribe', assetId, ...range, ...flags(args, 'language', 'refresh')] }
    },
  ],
  ['import_fonts', (args, project) => importsOf(args, project, () => true)],
  ['import_assets', (args, project) => importsOf(args, project, (file) => FONT_FILE.test(file))],
  ['export_project', exportWork],
])

function exportWork(args: GivenArgs, project: string): EngineWork {
  const {
    fileName = 'export.mp4',
    format,
    range,
    loudness,
    kind,
  } = args as Partial<ToolArgs<'export_project'>>
  const { metadata } = loadProjectFile(project).project
  const fps = metadata?.fps ?? 30
  // Without a word about it the project's own loudness would master the film.
  const isSilentOff = loudness === 'off' && metadata?.loudness === undefined && kind === undefined
  return {
    words: [
      ...['render', project, '--out', exportFile(dirname(project), fileName.trim())],
      ...(format && isSoundContainer(format) ? ['--audio-only'] : []),
      ...flag('container', format),
      ...(range ? ['--in-sec', String(range.fromFrame / fps), '--out-sec', String(range.toFrame / fps)] : []),
      ...flags(args, 'quality', 'maxSize', 'captions'),
      ...(isSilentOff ? [] : flag('lufs', loudness)),
      ...flag('kind', kind),
    ],
    warnings: ignoredSettings(args as Partial<ToolArgs<'export_project'>>),
  }
}

/** The name may come from anybody; some systems read more into it than a name. */
function exportFile(projectFolder: string, name: string): string {
  const folder = resolve(projectFolder, 'exports')
  const file = resolve(folder, name)
  if (cleanFileName(name) === name.normalize('NFC') && dirname(file) === folder) return file
  throw new Error(`"${name}" can't be the name of a file on every system. Choose another fileName.`)
}

/** Settings that only the app's export has, where they ask for something else than the engine does. */
function ignoredSettings({
  colorSpace = 'srgb',
  matteColor,
}: Partial<ToolArgs<'export_project'>>): RenderWarning[] {
  const ignored = {
    ...(colorSpace !== 'srgb' && { colorSpace }),
    ...(matteColor !== undefined && { matteColor }),
  }
  return Object.entries(ignored).map(([name, value]) => ({
    code: 'SETTING_IGNORED',
    message: `${name} ${value} was not applied: only the app's export has it.`,
  }))
}

function importsOf(
  { projectFiles }: GivenArgs,
  project: string,
  isFont: (file: string) => boolean,
): EngineWork | undefined {
  if (!Array.isArray(projectFiles)) return undefined
  return {
    imports: projectFiles.map((name: string) => {
      const inProject = resolve(dirname(project), name)
      const file = existsSync(inProject) ? inProject : resolve(name)
      return ['import', file, ...(isFont(name) ? inPlace(project) : [])]
    }),
  }
}

function inPlace(project: string): EngineWords {
  return ['--project', project, '--in-place']
}

/** The options of those arguments that are given. */
function flags(args: GivenArgs, ...names: string[]): EngineWords {
  return names.flatMap((name) => flag(kebabCase(name), args[name]))
}

function flag(name: string, value: unknown): EngineWords {
  if (value === undefined) return []
  const isPlainList = Array.isArray(value) && value.every((entry) => typeof entry !== 'object')
  if (isPlainList) return [`--${name}`, value.join(',')]
  return [`--${name}`, typeof value === 'object' ? JSON.stringify(value) : String(value)]
}
