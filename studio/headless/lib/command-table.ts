/*
 * Builds the list of commands that the command line knows. One part is derived from the agent's
 * tool schemas through `defineVerbs`, the other is written out by hand with `command`, and
 * `COMMANDS` joins them with the derived rows in front. Each row names its arguments and options
 * and carries the key to what runs it: a verb, a harness method, a task or the mark that no page
 * is needed. The table is built once, when the module loads. Its order is part of its meaning,
 * since the first row whose words match wins.
 */
import { kebabCase } from '@quobrix/agent-core/commands/flags'
import { toolSchemas } from '@quobrix/agent-core/tools/catalogue'
import type { EngineVerb } from '../records'
import { EDIT_OPERATION_LINES } from './contract'
import { defineVerbs } from './engine-verbs'

/** A row of the command table; exactly one of the last four fields says what runs it. */
export interface EngineCommand {
  /** One or two words. */
  name: string
  /**
   * On a verb's row these are field names of the verb, which is how they are kept out of its
   * options; on a row written by hand they are plain labels such as "clips" or "document".
   */
  args: readonly string[]
  /**
   * Only a verb can set it, through its `cli`; `command` writes false for the rows made by hand.
   */
  optionalArgs: boolean
  /** Without their dashes and without the global ones. */
  options: readonly string[]
  summary: string
  /** What its help tells below the options. */
  notes?: readonly string[]
  /**
   * The whole verb rather than its name, so that `cliFields` can be asked again about a row.
   */
  verb?: EngineVerb
  /** Of the harness page. */
  method?: string
  /** Reads the project file alone, without a page. */
  local?: true
  /**
   * Names the job, not the command: "speech clean" carries 'speech'.
   */
  task?: 'captions' | 'speech'
}

/**
 * Fields are written in camel case and options with dashes, so `inSec` is typed as --in-sec. Names
 * that already have dashes belong in a verb's own `options` and do not pass through here.
 */
export function optionName(field: string): string {
  return kebabCase(field)
}

/** The verb's fields that the command line takes. */
export function cliFields({ fields, appOnly }: EngineVerb): string[] {
  // `Object.hasOwn` looks at the entries of `appOnly` alone; with `in`, a field named like
  // something each object inherits, such as "constructor", would vanish from the command line. The
  // order of the schema's fields is kept, and the options of the row follow it.
  return Object.keys(fields).filter((field) => !Object.hasOwn(appOnly, field))
}

/**
 * `flatMap` lets a verb give one row or none. This runs at load, so a new verb in the tool schemas
 * gets its command without a line here.
 */
const VERB_COMMANDS: readonly EngineCommand[] = defineVerbs(toolSchemas).flatMap((verb) => {
  const { name, summary, cli } = verb
  // A verb marked with `none` has no command. The test also narrows the type, without which the
  // next line could not take `args` and `options` from `cli`.
  if ('none' in cli) return []
  const { args, optionalArgs = false, options = {} } = cli
  // A field that is given by position is not offered as an option too. With the fields project and
  // inSec and the args ['project'], only inSec is left, which becomes "in-sec" below. The
  // comparison needs the field names, so it comes before `optionName`.
  const flags = cliFields(verb).filter((field) => !args.includes(field))
  // Options of the verb's own that are no fields come last and are taken as they are spelled,
  // without `optionName`.
  return [
    { name, args, optionalArgs, options: [...flags.map(optionName), ...Object.keys(options)], summary, verb },
  ]
})

/**
 * The options shared by the commands that change a project: there the project is an option,
 * because the place by position is taken by the edits or left empty. It has to stand above the
 * table, which spreads it while the module loads.
 */
const PROJECT_EDIT = ['project', 'out', 'in-place']

/** "captions style" stands before "captions", which would take its first word. */
const DEVELOPER_COMMANDS: readonly EngineCommand[] = [
  command('project create', [], ['preset', 'fps', 'name', 'out'], {
    method: 'createProject',
    summary: 'Create an empty project (--preset 16:9, 9:16, 1:1, 4:5 or 4k; --fps).',
  }),
  command('project inspect', ['project'], ['id'], {
    local: true,
    summary: 'One layer as stored, with its keyframes (--id).',
  }),
  command('checkout', ['project'], ['out'], {
    method: 'normalizeProject',
    summary: 'The whole document, migrated and repaired as a load would (--out to a file).',
  }),
  command('commit', ['document'], ['out'], {
    method: 'commitProject',
    summary: 'Check a whole document strictly and write it as the project (--out).',
  }),
  command('validate', ['project'], [], {
    method: 'checkProject',
    summary: 'Strict schema check plus the repairs a load would make.',
  }),
  command('audio place', ['clips'], [...PROJECT_EDIT, 'track'], {
    method: 'placeAudio',
    summary:
      "Place sounds at frames or on layers' landings, as the agent's place_audio does (a JSON list of its clips: assetId, atFrame or alignTo, role, sourceRange, volumeDb; --track places on the audio track of that name, made when the project has none).",
  }),
  command(
    'captions style',
    [],
    [...PROJECT_EDIT, 'ids', 'style', 'center-y', 'y', 'x', 'size', 'color', 'casing'],
    {
      method: 'applyEdits',
      summary:
        "Restyle clips' own captions (--ids) as the agent's set_caption_style does: --center-y <percent> puts the middle of the lines that far down the frame (what verify's caption lines name), --style a caption style, --size a font size multiplier, --color #rrggbb, --casing source|upper|lower; --y and --x set the stored position instead.",
    },
  ),
  command('captions', [], [...PROJECT_EDIT, 'ids', 'style', 'track-id', 'engine', 'language', 'model'], {
    task: 'captions',
    summary:
      "Caption speech clips (--ids) as the agent's add_captions does: owned by each clip and timed by its source's transcript, which is made first when there is none (--engine as transcribe); --style a caption style (engine docs captions).",
  }),
  command(
    'speech clean',
    [],
    [...PROJECT_EDIT, 'ids', 'pauses', 'pad', 'fillers', 'engine', 'language', 'model'],
    {
      task: 'speech',
      summary:
        "Remove pauses and fillers from speech clips (--ids) with the editor's cleanup: --pauses <seconds> removes silences longer than that (measured from the sound), keeping --pad <seconds> each side; --fillers conservative|balanced|aggressive removes hesitations from the transcript (made first when there is none). Every cut ramps its sound in and out so it does not click.",
    },
  ),
  command('shader', ['ops'], [...PROJECT_EDIT, 'summary'], {
    method: 'editShader',
    summary:
      "Run one edit_shader call (a JSON list of its operations) on a project, as the agent's tool does.",
  }),
  command('graphic inputs', [], [...PROJECT_EDIT, 'id', 'matte', 'track', 'words', 'beats', 'workspace'], {
    method: 'setGraphicInputs',
    summary:
      "Choose what a graphic clip's scene reads each frame, as set_graphic_inputs does (--id the graphic; --matte, --track, --words, --beats each a clip ID, or none to stop; beats are detected from the clip's sound in the --workspace library).",
  }),
  command('graphic paint', [], [...PROJECT_EDIT, 'ids', 'graphic'], {
    method: 'setHtmlPaint',
    summary:
      "Fill shapes' insides or groups' boxes with a graphic clip's live frame, as edit_timeline's set_html_paint does (--ids the shapes or groups; --graphic the graphic clip, or none for their own fill).",
  }),
  command('recipe rebuild', [], ['project', 'id', 'values', 'source', 'out', 'in-place', 'kind'], {
    method: 'regenerateRecipe',
    summary: 'Rebuild a recipe group with new --values or a revised --source script (--kind as apply).',
  }),
  command('tool', ['tool', 'args'], [...PROJECT_EDIT, 'sequence'], {
    method: 'editorTool',
    summary:
      "Run one call of the agent's tools on a project, with its JSON arguments (engine docs --tool <name> lists them), on Main or in --sequence. Faces and hands come from Apple Vision's results in the --workspace, else they are tracked from their box.",
  }),
  command('edit', ['ops'], PROJECT_EDIT, {
    method: 'applyEdits',
    notes: ['Each operation is {"op": "<name>", …} with these fields:', ...EDIT_OPERATION_LINES],
    summary:
      'Apply a JSON list of edit operations through the real timeline actions, as hand edits; an ID inside a beat or precomp is edited there. Tracks: addTrack {kind, name, above|below: trackId} and moveTrack {trackId, above|below} (higher draws in front); a later op takes an earlier answer as {"$ref": "<callerId>#/trackId"}.',
  }),
  command('bounds', ['project'], ['frame', 'at'], {
    method: 'dumpLayout',
    summary: 'Computed bounds of every visible layer at a frame, without rendering.',
  }),
  command('compare', ['project'], ['frame', 'at', 'reference', 'layer', 'ids'], {
    method: 'compareReference',
    summary:
      'Compare a frame with a screenshot (--reference <png>) or an image layer (--layer): what to move, resize or recolour.',
  }),
]

/** The first whose words lead a command line is meant. */
export const COMMANDS: readonly EngineCommand[] = [...VERB_COMMANDS, ...DEVELOPER_COMMANDS]

/**
 * Makes a row written by hand. `run` cannot carry a verb, as the type leaves it out, but the type
 * lets `method`, `local` and `task` all be absent or appear together: that exactly one is given is
 * up to each row. It must remain a function declaration, since the table above calls it before
 * this line is reached.
 */
function command(
  name: string,
  args: readonly string[],
  options: readonly string[],
  run: Pick<EngineCommand, 'summary' | 'notes' | 'method' | 'local' | 'task'>,
): EngineCommand {
  return { name, args, optionalArgs: false, options, ...run }
}
