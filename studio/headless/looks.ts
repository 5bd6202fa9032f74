/*
 * Turns a parsed `look` command into the engine method to call, its input and, for pictures, a
 * step that stores the result. The project is read first, then the tool picks a branch, and each
 * branch refuses the options of other looks before it builds its input. Picture requests carry a
 * `finish` that takes the answer and writes the PNG; the layout report has no such step.
 */
import type { ToolName } from '@quobrix/agent-core/tools/names'
import type { EngineCall } from './engine-calls'
import { readProject, writePng } from './files'
import { CliError } from './lib/cli-error'
import { frameRequestSchema } from './lib/contract'
import { numberOption, type Options, type ParsedCommand, projectRequest } from './lib/engine-cli'
import { required } from './project-edits'

type LookRequest = EngineCall & { method: string }

const FRAME_OPTIONS = ['at', 'width', 'height']
const REPORT_OPTIONS = ['no-contrast', 'no-probes']

/** What the verb `look` asks of the page, by the agent's tool that it stands for. */
export function lookRequest(
  { tool, args }: { tool: ToolName; args: object },
  { options, positional }: ParsedCommand,
): LookRequest {
  const project = readProject(required(positional, 'project'))
  const { frame, safeArea, itemIds, padding, frames, range, count, cellSize } = args as Record<
    string,
    unknown
  >
  switch (tool) {
    case 'inspect_layout': {
      refuseOthers(options, REPORT_OPTIONS)
      // An absent flag gives undefined rather than true, which leaves the default to the receiver;
      // `--no-contrast` gives `contrast: false`.
      const isOff = (option: string) => (options[option] === undefined ? undefined : false)
      const judged = { contrast: isOff('no-contrast'), probes: isOff('no-probes') }
      return { method: 'layoutReport', input: { project, frame, safeArea, ...judged } }
    }
    case 'read_layer_render':
      refuseOthers(options, ['out'])
      return imageRequest('soloRender', { project, itemIds, frame, padding }, options)
    case 'read_filmstrip':
      refuseOthers(options, ['out'])
      return imageRequest('filmstrip', { project, frames, range, count, cellSize }, options)
    default: {
      refuseOthers(options, ['out', ...FRAME_OPTIONS])
      const atSeconds = numberOption(options, 'at')
      // Compared with undefined because second 0 is a time like any other: `--at 0` beside
      // `--frame` is refused too.
      if (atSeconds !== undefined && options.frame !== undefined) {
        throw new CliError('usage', 'Pass --frame or --at, not both.')
      }
      const place = atSeconds === undefined ? { frame } : { atSeconds }
      const size = { width: numberOption(options, 'width'), height: numberOption(options, 'height') }
      const input = projectRequest(frameRequestSchema, project, { ...place, ...size })
      return imageRequest('frameImage', input, options)
    }
  }
}

function refuseOthers(options: Options, taken: readonly string[]): void {
  // Only the options that set the looks apart are judged, so `--frame` and the like pass here.
  // `--at 2` on a filmstrip ends up in the list as `--at`.
  const strays = [...FRAME_OPTIONS, 'out', ...REPORT_OPTIONS].filter(
    (name) => options[name] !== undefined && !taken.includes(name),
  )
  if (strays.length === 0) return
  const list = strays.map((name) => `--${name}`).join(', ')
  throw new CliError(
    'usage',
    `This look does not take ${list}: --at, --width and --height size a single frame, --no-contrast and --no-probes trim the layout report.`,
  )
}

/** The picture goes to `--out`; the other facts are printed. */
function imageRequest(method: string, input: EngineCall['input'], options: Options): LookRequest {
  const out = required(options, 'out')
  return {
    method,
    input,
    // Without a PNG string nothing is written and `out` is null, so the remaining facts still
    // reach the caller.
    finish: async ({ png, ...facts }) =>
      typeof png === 'string' ? { ...(await writePng(out, png)), ...facts } : { out: null, ...facts },
  }
}
