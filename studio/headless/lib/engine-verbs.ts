/*
 * Describes the verbs of a command line and turns a call of one into a call of a tool. defineVerbs
 * takes the input schemas of the tools and hands each builder a lookup, so a verb's fields keep
 * the limits that its tools set. A verb's `call` then looks at which fields have a value, picks
 * the form that is meant, and returns a tool name with its arguments. It runs no tool itself and
 * keeps no state; a combination that it refuses throws a VerbError. The small helpers at the end
 * check, copy and name fields for the builders.
 */
import { extname } from 'node:path'
import { AGENT_FORMATS, ENGINE_CONTAINERS, isSoundContainer } from '@quobrix/agent-core/export-formats'
import type { ToolName } from '@quobrix/agent-core/tools/names'
import { inWords } from '@quobrix/agent-core/wording/describe-schema'
import { defOf, unwrap } from '@quobrix/agent-core/wording/schema-tree'
import { z } from 'zod'
import type { EngineVerb, VerbArgs } from '../records'
import { RENDER_OPTIONS } from './contract'

/**
 * One input schema for each tool name. The builders reach into these by field name, so renaming a
 * field in a tool's schema means changing the paths here too.
 */
type ToolSchemas = Readonly<Record<ToolName, z.ZodType>>

/** The schema of a tool's field, or of an entry of its list. */
type FieldOf = (tool: ToolName, ...path: string[]) => z.ZodType

/** A form of a verb that doesn't fit; the one sentence names fields between backticks. */
export class VerbError extends Error {
  /**
   * Without this, String(error) would begin with "Error", the name a subclass inherits.
   */
  override name = 'VerbError'
}

/** Why `expectedRevision` has no flag. */
const REVISION =
  'The app checks the timeline has not changed since the agent read it; a project file has no revision.'

/**
 * The extension must end the name, in either case: "Inter.WOFF2" matches, "inter.ttf.zip" doesn't.
 * With no g flag, `test` keeps no position between calls, so the shared expression can be used
 * again and again.
 */
export const FONT_FILE = /\.(?:ttf|otf|woff2?)$/i

/** The verbs of the command line, built on the fields of the tools that they call. */
export function defineVerbs(tools: ToolSchemas): EngineVerb[] {
  // Walks down one object per name: ('verify_video', 'brief', 'durationSeconds') goes from the
  // tool's schema to `brief` and then to its `durationSeconds`. Wrappers are taken off before each
  // step but not from the result, so a field used as returned keeps its own default or optional
  // mark. Names are plain strings that the compiler can't check against the schema.
  const fieldOf: FieldOf = (tool, ...path) =>
    path.reduce((schema, name) => objectOf(schema).shape[name] as z.ZodType, tools[tool])
  // The order here is the order of the returned list. askVerb needs the schemas themselves instead
  // of the lookup, hence the arrow function around it, which ignores the argument that the others
  // receive.
  const verbs = [
    sourceVerb,
    lookVerb,
    verifyVerb,
    docsVerb,
    () => askVerb(tools),
    importVerb,
    transcribeVerb,
    generateVerb,
    musicVerb,
    applyVerb,
    renderVerb,
  ]
  // Builders run here, not when the module loads, which lets them use `filePath`, a constant
  // declared further down.
  return verbs.map((define) => define(fieldOf))
}

/**
 * Covers three tools: the edit history, the timeline snapshot and the transcript of one clip or
 * asset. `itemId` and `assetId` take the schema of one entry from fields that are lists in their
 * tools.
 */
function sourceVerb(fieldOf: FieldOf): EngineVerb {
  return {
    name: 'source',
    title: 'Read the timeline',
    effect: 'read',
    summary: 'The timeline as compact text, one line per layer with its ID.',
    details:
      'atFrame lists what shows at that frame; offset and limit page a long timeline. itemId or assetId reads source-timed transcript text instead; history works in the app alone, as a project file keeps no undo steps. Read again after a big change instead of trusting memory.',
    fields: {
      atFrame: optional(fieldOf('read_project_snapshot', 'atFrame')),
      itemId: optional(entryOf(fieldOf('inspect_clips', 'itemIds'))),
      assetId: optional(entryOf(fieldOf('inspect_assets', 'assetIds'))),
      sourceRange: optional(fieldOf('read_transcript', 'sourceRange')),
      history: z.boolean().optional(),
      offset: optional(fieldOf('read_project_snapshot', 'offset')),
      limit: optional(fieldOf('read_project_snapshot', 'limit')),
      expectedVersion: optional(fieldOf('read_transcript', 'expectedVersion')),
    },
    appOnly: {},
    cli: { args: ['project'] },
    // The order of the checks decides the form: history first, then the snapshot when no medium is
    // named, and last the transcript.
    call(args) {
      if (args.history === true) {
        const others = ['itemId', 'assetId', 'sourceRange', 'offset', 'expectedVersion']
        // The allowed list is empty, so a value in one of these five is refused: history with
        // offset 10 fails with "takes no other field" and names `offset`. `limit` isn't among them
        // because the history tool receives it.
        only('source', 'history', pick(args, others), [])
        return { tool: 'get_edit_history', args: pick(args, ['limit']) }
      }
      const { itemId, assetId } = args
      // With neither ID there is no medium to read a transcript of, so this is the plain timeline.
      if (itemId === undefined && assetId === undefined) {
        return { tool: 'read_project_snapshot', args: pick(args, ['atFrame', 'offset', 'limit']) }
      }
      // From here on at least one ID is set, and this leaves exactly one. mediaTarget relies on
      // that: given both, it would take `itemId` and drop `assetId` without a word.
      if (itemId !== undefined && assetId !== undefined) {
        throw new VerbError('source transcript takes `itemId` or `assetId`, not both.')
      }
      // `atFrame` belongs to the snapshot, and `page` below doesn't copy it, so the caller is told
      // instead of having it dropped.
      if (args.atFrame !== undefined) throw new VerbError('source transcript does not take `atFrame`.')
      const page = pick(args, ['sourceRange', 'offset', 'limit', 'expectedVersion'])
      // For example, itemId "a" with limit 50 becomes a target of type "clip" with itemId "a", and
      // limit 50 beside it.
      return { tool: 'read_transcript', args: { target: mediaTarget(args), ...page } }
    },
  }
}

/**
 * Four tools stand behind this verb, and the fields given choose among them: layout report, layers
 * alone, contact sheet, else a single frame. `expectedRevision` isn't passed through `optional`,
 * so it stays as the tool declares it.
 */
function lookVerb(fieldOf: FieldOf): EngineVerb {
  return {
    name: 'look',
    title: 'Look at the video',
    effect: 'visual',
    summary: 'See the video: a frame, a labelled contact sheet, some layers alone, or the layout report.',
    details:
      'A frame by default (frame, else 0). frames, range, count or cellSize make a contact sheet; itemIds render those layers alone on transparency (padding); layout: true reports what is cut off, overlapping, outside the safe area or hard to read at frame. Look at the frames you changed before calling a change done.',
    fields: {
      frame: optional(fieldOf('read_timeline_frame', 'frame')),
      frames: optional(fieldOf('read_filmstrip', 'frames')),
      range: optional(fieldOf('read_filmstrip', 'range')),
      count: optional(fieldOf('read_filmstrip', 'count')),
      cellSize: optional(fieldOf('read_filmstrip', 'cellSize')),
      itemIds: optional(fieldOf('read_layer_render', 'itemIds')),
      padding: optional(fieldOf('read_layer_render', 'padding')),
      layout: z.boolean().optional(),
      safeArea: optional(fieldOf('inspect_layout', 'safeArea')),
      maxSize: optional(fieldOf('read_timeline_frame', 'maxSize')),
      expectedRevision: fieldOf('read_timeline_frame', 'expectedRevision'),
    },
    appOnly: {
      maxSize: 'The longest side of the picture the agent sees; a file keeps --width and --height.',
      expectedRevision: REVISION,
    },
    cli: {
      args: ['project'],
      options: {
        out: 'Where the picture is written (PNG); required for pictures.',
        at: 'A time in seconds instead of --frame (a single frame).',
        width: 'The written frame’s width (a single frame).',
        height: 'The written frame’s height (a single frame).',
        'no-contrast': 'Leave contrast out of the layout report.',
        'no-probes': 'Leave the paint probes out of the layout report.',
      },
    },
    call(args) {
      // Kept apart from `args`, so that the checks below still see whether the caller gave a
      // frame. A given 0 and a missing frame both come out as 0.
      const frame = args.frame ?? 0
      // Tested before the other forms, so layout together with `itemIds` or `count` is refused
      // here as a mix instead of being taken for one of those.
      if (args.layout === true) {
        only('look', 'layout', args, ['layout', 'frame', 'safeArea', 'expectedRevision'])
        const choices = pick(args, ['expectedRevision', 'safeArea'])
        // `layout` chooses the form and isn't a field sent to the tool, so the arguments are put
        // together anew, with `report` always on.
        return { tool: 'inspect_layout', args: { ...choices, frame, report: true } }
      }
      if (args.itemIds !== undefined) {
        only('look', 'solo', args, ['itemIds', 'frame', 'padding', 'maxSize', 'expectedRevision'])
        // Spreading `args` is enough because `only` has let through nothing but the names listed
        // above. `frame` comes last so that its default replaces a missing or undefined one.
        return { tool: 'read_layer_render', args: { ...args, frame } }
      }
      const sheetFields = ['frames', 'range', 'count', 'cellSize']
      // One of the four fields is enough to ask for a sheet. A count of 6 does so alone, while a
      // count of 6 with frame 10 is refused, since `frame` isn't allowed beside them.
      if (given(args).some((field) => sheetFields.includes(field))) {
        only('look', 'contact sheet', args, [...sheetFields, 'expectedRevision'])
        return { tool: 'read_filmstrip', args }
      }
      // What remains is a single picture. Fields that only refine another form, such as `padding`
      // without `itemIds` or `safeArea` without `layout`, are refused here instead of being
      // ignored.
      only('look', 'frame', args, ['frame', 'maxSize', 'expectedRevision'])
      return { tool: 'read_timeline_frame', args: { ...args, frame } }
    },
  }
}

/**
 * The verb takes the brief as flat fields, while the tool wants them grouped in a `brief` object;
 * `call` does the regrouping.
 */
function verifyVerb(fieldOf: FieldOf): EngineVerb {
  return {
    name: 'verify',
    title: 'Verify the video',
    effect: 'read',
    summary:
      'Every quality check on the whole video as one report: layout, motion, frames, sound, brand and length.',
    details:
      'duration, kind and colors come from the brief; safeArea from the platform; waivers accept a finding with a reason. Run it before calling a video finished; a failed check names what to fix.',
    fields: {
      duration: optional(fieldOf('verify_video', 'brief', 'durationSeconds')),
      kind: optional(fieldOf('verify_video', 'brief', 'kind')),
      colors: optional(fieldOf('verify_video', 'brief', 'colors')),
      safeArea: optional(fieldOf('verify_video', 'safeArea')),
      waivers: optional(fieldOf('verify_video', 'waivers')),
      expectedRevision: fieldOf('verify_video', 'expectedRevision'),
    },
    appOnly: { expectedRevision: REVISION },
    cli: {
      args: ['project'],
      options: {
        video:
          'An exported file: its sound is measured instead, with its length, colour tags and picture against the render.',
      },
    },
    call(args) {
      const { duration: durationSeconds, kind, colors } = args
      // `pick` removes the undefined entries that the destructuring leaves for fields not given.
      // Without it `brief` would carry keys that have no value.
      const brief = pick({ durationSeconds, kind, colors }, ['durationSeconds', 'kind', 'colors'])
      const choices = pick(args, ['safeArea', 'waivers', 'expectedRevision'])
      // With none of the three given, `brief` is left out and not sent as an empty object. A
      // duration of 30 alone gives a brief with just durationSeconds 30.
      return { tool: 'verify_video', args: { ...choices, ...(given(brief).length > 0 && { brief }) } }
    },
  }
}

/**
 * Two references behind one verb, chosen by `topic`. The `property` and `tool` options are
 * described for the command line alone and play no part in `call`.
 */
function docsVerb(fieldOf: FieldOf): EngineVerb {
  return {
    name: 'docs',
    title: 'Look it up',
    effect: 'read',
    summary: 'The reference for a topic: layer properties, or the caption styles.',
    details:
      'topic properties (the default) lists every property with its range and meaning, for one itemType when given; topic captions lists the caption styles by ID. Prefer one lookup to a guess.',
    fields: {
      topic: z.enum(['properties', 'captions']).optional(),
      itemType: optional(fieldOf('describe_properties', 'itemType')),
    },
    appOnly: {},
    cli: {
      args: ['topic'],
      optionalArgs: true,
      options: {
        property: 'One property’s definition, by its key.',
        tool: 'One catalog tool’s input schema, by its name.',
      },
    },
    call(args) {
      // A missing topic takes this path too, which is what makes properties the default.
      if (args.topic !== 'captions') return { tool: 'describe_properties', args: pick(args, ['itemType']) }
      // Only `topic` may be given with captions, so an `itemType` is refused: the captions tool is
      // called with no arguments that could carry it.
      only('docs', 'captions', args, ['topic'])
      return { tool: 'list_caption_styles', args: {} }
    },
  }
}

/**
 * Takes over the fields of the tool whole, wrappers and defaults included, so a field added to
 * `ask_user` appears here with no change to this code.
 */
function askVerb(tools: ToolSchemas): EngineVerb {
  return {
    name: 'ask',
    title: 'Ask the person',
    effect: 'read',
    summary: 'Ask the person in one in-chat card: choices, short text or a document to approve.',
    details:
      'Ask only for facts you cannot infer, a choice between real alternatives, or text the person should approve before you act. An answer is a preference, never permission.',
    fields: objectOf(tools.ask_user).shape as Record<string, z.ZodType>,
    appOnly: {},
    cli: { none: 'A command line has no person to ask; the in-app chat does.' },
    // Nothing to rename or check, as the verb's fields are the tool's own.
    call: (args) => ({ tool: 'ask_user', args }),
  }
}

/**
 * Three tools share this verb: a sound effect by ID, a font file, and other media, the last also
 * when the person picks or a folder of stills is named.
 */
function importVerb(fieldOf: FieldOf): EngineVerb {
  return {
    name: 'import',
    title: 'Import media',
    effect: 'asset',
    summary:
      'Bring a file into the library (video, audio, image, 3D model, HDR environment) or a font into the project.',
    details:
      'In the app, file is a path inside the project folder, such as a download under authoring/; with no file the person picks up to maxFiles. Font files (.ttf, .otf, .woff, .woff2) join the project; anything else returns its assetId. sequenceFolder (in the app) imports a project folder of numbered stills as one video at sequenceFps.',
    fields: {
      file: filePath.optional(),
      soundId: optional(fieldOf('import_sfx', 'soundId')),
      maxFiles: optional(fieldOf('import_assets', 'maxFiles')),
      sequenceFolder: optional(fieldOf('import_assets', 'sequenceFolder')),
      sequenceFps: optional(fieldOf('import_assets', 'sequenceFps')),
      expectedRevision: fieldOf('import_assets', 'expectedRevision'),
    },
    appOnly: {
      sequenceFolder: 'Image sequences are encoded by the editor; a headless project imports single files.',
      sequenceFps: 'The frame rate of an image sequence the editor imports.',
      soundId: 'A bundled sound effect from list_audio_options; a command names a file.',
      maxFiles: 'How many files the person may pick when no file is named; a command names its file.',
      expectedRevision: REVISION,
    },
    cli: {
      args: ['file'],
      optionalArgs: true,
      options: {
        project: 'The project a font file is embedded in.',
        out: 'Where the project with the font is written.',
        'in-place': 'Write the project with the font over --project.',
        hyperframes: 'A HyperFrames project folder to turn into a Quobrix project (with --out).',
        fps: 'The frame rate of a project made from --hyperframes.',
        attribution:
          'Where the media came from, as JSON (its source link, title, author, licence), kept on the asset; quobrix fetch and capture pass it.',
      },
    },
    call(args) {
      const { file, soundId, sequenceFolder } = args
      // Counts only the four fields that say where the media come from; `sequenceFps` and
      // `expectedRevision` don't count. A file with maxFiles 2 makes two and is refused. None at
      // all is allowed and leads to the person picking.
      if (given(pick(args, ['file', 'soundId', 'maxFiles', 'sequenceFolder'])).length > 1) {
        throw new VerbError(
          'import takes one of `file`, `soundId`, `sequenceFolder` or `maxFiles` (the person picks).',
        )
      }
      // Empty when no revision was given, so spreading it below adds no key.
      const revision = pick(args, ['expectedRevision'])
      if (sequenceFolder !== undefined) {
        return {
          tool: 'import_assets',
          args: pick(args, ['sequenceFolder', 'sequenceFps', 'expectedRevision']),
        }
      }
      if (soundId !== undefined) return { tool: 'import_sfx', args: { soundId, ...revision } }
      // Reached with `maxFiles` or with no source at all; no file is passed on.
      if (file === undefined) {
        return { tool: 'import_assets', args: pick(args, ['maxFiles', 'expectedRevision']) }
      }
      // The extension alone decides the tool, not the content: "Title.OTF" goes to the fonts,
      // "title.png" to the assets. Both tools receive the path as a list with one entry.
      const tool = FONT_FILE.test(String(file)) ? 'import_fonts' : 'import_assets'
      return { tool, args: { projectFiles: [file], ...revision } }
    },
  }
}

/**
 * The verb names one clip or one asset. Plain transcription sends it as a `target`; with
 * `captions` the clip goes to a tool that takes a list of clips.
 */
function transcribeVerb(fieldOf: FieldOf): EngineVerb {
  return {
    name: 'transcribe',
    title: 'Transcribe speech',
    effect: 'service',
    summary: 'Transcribe a library asset’s speech into its word-timed transcript.',
    details:
      'language (or auto); sourceRange limits it to source seconds; refresh transcribes again. captions true attaches the clip transcript as editable captions. Transcription uses credits; the app shows the price first.',
    fields: {
      assetId: optional(fieldOf('read_source_frame', 'assetId')),
      itemId: optional(entryOf(fieldOf('read_layer_render', 'itemIds'))),
      captions: z.boolean().optional(),
      outputMode: optional(fieldOf('add_captions', 'outputMode')),
      language: optional(fieldOf('transcribe_media', 'language')),
      sourceRange: optional(fieldOf('transcribe_media', 'sourceRange')),
      refresh: optional(fieldOf('transcribe_media', 'refresh')),
      expectedRevision: fieldOf('transcribe_media', 'expectedRevision'),
    },
    appOnly: {
      itemId: 'A clip’s speech, mapped to the timeline; the command line transcribes library media.',
      expectedRevision: REVISION,
    },
    cli: {
      args: ['assetId'],
      options: {
        engine:
          'auto, hosted (Quobrix’ caption service, with QUOBRIX_API_URL and QUOBRIX_SESSION_COOKIE; uses credits) or whisper (whisper.cpp, with QUOBRIX_WHISPER_CPP and QUOBRIX_WHISPER_MODEL).',
        model: 'The whisper.cpp model file.',
        from: 'A whisper.cpp -ojf run, or words written by hand as quobrix docs talk shows, to read instead.',
      },
    },
    call(args) {
      const { assetId, itemId, captions, outputMode } = args
      // Equal when both are missing or both are given, so this one test refuses either case and
      // leaves exactly one ID for the code below.
      if ((assetId === undefined) === (itemId === undefined)) {
        throw new VerbError('transcribe takes `assetId` (library media) or `itemId` (a clip).')
      }
      const rest = pick(args, ['language', 'sourceRange', 'refresh', 'expectedRevision'])
      if (captions === true) {
        // Captions are made from a clip, so a library asset is refused even though it would do for
        // a plain transcript.
        if (itemId === undefined) throw new VerbError('transcribe captions takes `itemId`, not `assetId`.')
        // The one ID is wrapped in a list because `add_captions` takes `itemIds`. `outputMode` is
        // added here since `rest` leaves it out for the sake of the other tool.
        return { tool: 'add_captions', args: { ...rest, itemIds: [itemId], ...pick(args, ['outputMode']) } }
      }
      // `rest` doesn't contain `outputMode`, so without this check the setting would vanish
      // unnoticed. A `captions` of false counts as no captions.
      if (outputMode !== undefined) {
        throw new VerbError('transcribe takes `outputMode` only with `captions`.')
      }
      return { tool: 'transcribe_media', args: { ...rest, target: mediaTarget(args) } }
    },
  }
}

/**
 * The fields have the names that the tool uses, so the arguments pass through unchanged once
 * `text` is known to be there.
 */
function generateVerb(fieldOf: FieldOf): EngineVerb {
  return {
    name: 'generate',
    title: 'Generate a voiceover',
    effect: 'service',
    summary: 'Read a script aloud in a built-in voice, into the library.',
    details:
      'voiceId from the voice list; language one of the six the voices speak; operationId (a UUID) makes a retry return the same file instead of paying twice. It uses credits; the app shows the price first.',
    fields: {
      text: optional(fieldOf('generate_voiceover', 'text')),
      voiceId: optional(fieldOf('generate_voiceover', 'voiceId')),
      language: optional(fieldOf('generate_voiceover', 'language')),
      operationId: optional(fieldOf('generate_voiceover', 'operationId')),
      expectedRevision: fieldOf('generate_voiceover', 'expectedRevision'),
    },
    appOnly: { expectedRevision: REVISION },
    cli: {
      args: [],
      options: {
        list: 'Name the voices instead.',
        engine:
          'auto or hosted (Quobrix’ speech service); piper reads it on this machine for evals: a test voice, not one to deliver.',
      },
    },
    call(args) {
      // `optional` lets `text` be missing in the schema, so its presence has to be checked here.
      need('generate', 'voiceover', args, ['text'])
      return { tool: 'generate_voiceover', args }
    },
  }
}

/**
 * `mode` decides between two tools with separate fields; the builder offers the fields of both,
 * and `call` refuses those of the mode not chosen.
 */
function musicVerb(fieldOf: FieldOf): EngineVerb {
  return {
    name: 'music',
    title: 'Make or fit music',
    effect: 'edit',
    summary: 'Compose a music bed (mode make) or fit a music asset to the video with bar markers (mode fit).',
    details:
      'make: style and duration in seconds, with bpm, energy, ending and seed; it returns the asset and its bar grid. fit: assetId placed at atFrame for durationFrames, as music on its own or a bed under voice, with markers on bars or beats.',
    fields: {
      mode: z.enum(['make', 'fit']),
      style: optional(fieldOf('make_music', 'style')),
      duration: optional(fieldOf('make_music', 'durationSeconds')),
      bpm: optional(fieldOf('make_music', 'bpm')),
      energy: optional(fieldOf('make_music', 'energy')),
      ending: optional(fieldOf('make_music', 'ending')),
      seed: optional(fieldOf('make_music', 'seed')),
      assetId: optional(fieldOf('fit_music', 'assetId')),
      atFrame: optional(fieldOf('fit_music', 'atFrame')),
      durationFrames: optional(fieldOf('fit_music', 'durationFrames')),
      role: optional(fieldOf('fit_music', 'role')),
      volumeDb: optional(fieldOf('fit_music', 'volumeDb')),
      markers: optional(fieldOf('fit_music', 'markers')),
      target: optional(fieldOf('fit_music', 'target')),
      expectedRevision: fieldOf('fit_music', 'expectedRevision'),
    },
    appOnly: {
      target: 'The track a fit lands on, by ID or a new one; the command line names it with --track.',
      expectedRevision: REVISION,
    },
    cli: {
      args: ['mode'],
      options: {
        track: 'The audio track a fit lands on, by name: the project’s track of that name, else a new one.',
        project: 'The project a fit edits.',
        out: 'Where the fitted project is written.',
        'in-place': 'Write the fitted project over --project.',
      },
    },
    call(args) {
      // Takes `mode`, which no tool receives, and `duration`, which has another name in its tool,
      // out of the settings.
      const { mode, duration: durationSeconds, ...settings } = args
      if (mode === 'make') {
        const choices = ['bpm', 'energy', 'ending', 'seed']
        // Checks `args` and not `settings`, so that a message uses the names the caller typed,
        // such as `duration` and not `durationSeconds`.
        only('music', 'make', args, ['mode', 'style', 'duration', ...choices, 'expectedRevision'])
        need('music', 'make', args, ['style', 'duration'])
        // Mode make with duration 30 sends durationSeconds 30 beside the style and whatever else
        // was given.
        return { tool: 'make_music', args: { ...settings, durationSeconds } }
      }
      const place = ['atFrame', 'durationFrames', 'role', 'volumeDb', 'markers', 'target']
      // Also refuses a `duration`, which `settings` no longer holds; a fit takes its length as
      // `durationFrames`. Without the check, a duration in seconds would be lost silently.
      only('music', 'fit', args, ['mode', 'assetId', ...place, 'expectedRevision'])
      need('music', 'fit', args, ['assetId'])
      return { tool: 'fit_music', args: settings }
    },
  }
}

/**
 * Runs a script, removes pauses, or undoes and redoes an edit. History is looked at first, then
 * silence; a script is what remains, and it needs `source`.
 */
function applyVerb(fieldOf: FieldOf): EngineVerb {
  return {
    name: 'apply',
    title: 'Apply a script',
    effect: 'edit',
    summary: 'Run a Quobrix SDK script on the project as one change.',
    details:
      'source is the script, whose language quobrix docs sdk explains; with silence it removes the pauses of itemIds instead; history works in the app alone, as a project file keeps no undo steps; recipe keeps its layers as a group that rebuilds with new values; kind judges dead air and the end card’s hold; safeArea places anchored boxes and wraps text.',
    fields: {
      source: optional(fieldOf('run_script', 'source')),
      summary: optional(fieldOf('run_script', 'summary')),
      history: z.enum(['undo', 'redo']).optional(),
      entryId: optional(fieldOf('undo_edit', 'entryId')),
      silence: z.boolean().optional(),
      itemIds: optional(fieldOf('remove_silence', 'itemIds')),
      minSilenceMs: optional(fieldOf('remove_silence', 'minSilenceMs')),
      paddingMs: optional(fieldOf('remove_silence', 'paddingMs')),
      safeArea: optional(fieldOf('run_script', 'safeArea')),
      recipe: optional(fieldOf('run_script', 'recipe', 'name')),
      values: optional(fieldOf('run_script', 'recipe', 'values')),
      kind: optional(fieldOf('run_script', 'kind')),
      override: optional(fieldOf('run_script', 'override')),
      expectedRevision: fieldOf('run_script', 'expectedRevision'),
    },
    appOnly: {
      summary: 'The name of the change in Undo; a command line has no Undo.',
      override: 'Changes properties the person changed in the editor; a project file has no person’s edits.',
      expectedRevision: REVISION,
    },
    cli: {
      args: ['source'],
      optionalArgs: true,
      options: {
        project: 'The project the script runs on.',
        out: 'Where the changed project is written.',
        'in-place': 'Write the changed project over --project.',
      },
    },
    call(args) {
      // `recipe` is a plain name here, hence the new variable: the tool wants an object of that
      // name. `summary` gets its text here when none is given.
      const { history, entryId, silence, itemIds, recipe: name, values, summary = 'Apply a script' } = args
      // The script's own fields serve twice: as arguments for `run_script`, and as the set that
      // the other two forms check for strays.
      const rest = pick(args, ['source', 'safeArea', 'kind', 'override', 'expectedRevision'])
      const revision = pick(args, ['expectedRevision'])
      if (history !== undefined) {
        if (entryId === undefined) throw new VerbError('apply history needs `entryId`.')
        // A script given along with history is refused, so that nobody takes it for run. Only
        // `rest` is checked, so the message names fields of the script form.
        only('apply', 'history', rest, ['expectedRevision'])
        return { tool: history === 'undo' ? 'undo_edit' : 'redo_edit', args: { ...revision, entryId } }
      }
      // Must be exactly true; with false the call goes on as a script.
      if (silence === true) {
        if (itemIds === undefined) throw new VerbError('apply silence needs `itemIds`.')
        only('apply', 'silence', rest, ['expectedRevision'])
        const pauses = pick(args, ['itemIds', 'minSilenceMs', 'paddingMs'])
        return { tool: 'remove_silence', args: { ...revision, ...pauses } }
      }
      // Both other forms have returned by now, so a call without `source` has nothing to do.
      need('apply', 'script', rest, ['source'])
      // Values fill in a named recipe. Without a name, the line below would build no recipe and
      // the values would be lost.
      if (values !== undefined && name === undefined) {
        throw new VerbError('apply takes `values` with a `recipe` name.')
      }
      // Regroups two flat fields: recipe "title" with values becomes an object holding `name`
      // "title" and those values. Without values the key is absent, and without a name so is the
      // whole `recipe`.
      const recipe = name === undefined ? {} : { recipe: { name, ...pick(args, ['values']) } }
      return { tool: 'run_script', args: { ...rest, summary, ...recipe } }
    },
  }
}

/**
 * Has one form and so no checks in `call`, which just renames: `out` to `fileName`, `container` to
 * `format` and `lufs` to `loudness`. The rest keep their names.
 */
function renderVerb(fieldOf: FieldOf): EngineVerb {
  return {
    name: 'render',
    title: 'Render the video',
    effect: 'delivery',
    summary: 'Export the video to a file.',
    details: `container ${inWords(AGENT_FORMATS)}; quality; lufs masters the mix (social −14, web −16, off) behind a −1 dBTP limiter; kind picks the master when neither lufs nor the project does. In the app, out is a file name and range the frames; queued is not finished.`,
    fields: {
      out: filePath,
      container: optional(fieldOf('export_project', 'format')),
      quality: z.enum(RENDER_OPTIONS.qualities).optional(),
      lufs: optional(fieldOf('export_project', 'loudness')),
      kind: optional(fieldOf('export_project', 'kind')),
      range: fieldOf('export_project', 'range'),
      maxSize: optional(fieldOf('export_project', 'maxSize')),
      captions: optional(fieldOf('export_project', 'captions')),
      colorSpace: optional(fieldOf('export_project', 'colorSpace')),
      matteColor: optional(fieldOf('export_project', 'matteColor')),
      expectedRevision: fieldOf('export_project', 'expectedRevision'),
    },
    appOnly: {
      range: 'The frames the app exports; a command takes seconds (--in-sec, --out-sec, --duration).',
      colorSpace: 'The delivery colour space; a command renders the project’s.',
      matteColor: 'The colour behind canvas alpha a delivery cannot carry.',
      expectedRevision: REVISION,
    },
    cli: {
      args: ['project'],
      options: {
        codec: 'h264, h265, vp9, vp8 or av1.',
        resolution: 'WxH.',
        fps: 'Frames per second.',
        'in-sec': 'Start, in seconds.',
        'out-sec': 'End, in seconds (or --duration).',
        duration: 'Length from --in-sec, in seconds.',
        'audio-only': `Sound only (${inWords(ENGINE_CONTAINERS.filter(isSoundContainer))}).`,
        deterministic:
          'Encode the video in software: the same bytes however busy the machine is, about three times slower.',
      },
    },
    // The default is worked out only when `container` is undefined, so an explicit container wins
    // over the extension of `out`. `out` must stand before it in the pattern, because the default
    // reads it.
    call({ out, container = formatNamedBy(String(out)), lufs, ...rest }) {
      // Leaves the key out when no loudness was asked for, instead of sending it undefined.
      const loudness = lufs === undefined ? {} : { loudness: lufs }
      return { tool: 'export_project', args: { ...rest, fileName: out, format: container, ...loudness } }
    },
  }
}

/**
 * Finds the format from a file name. `extname` returns the extension with its dot, which `slice`
 * removes: "Cut.MP4" gives "mp4". A name with no extension, or with one that isn't in
 * AGENT_FORMATS, falls back to mp4.
 */
function formatNamedBy(fileName: string): string {
  const extension = extname(fileName).slice(1).toLowerCase()
  return AGENT_FORMATS.find((format) => format === extension) ?? 'mp4'
}

/** A file name or path. */
const filePath = z.string().trim().min(1).max(4096)

/**
 * Expects exactly one of the two IDs, which its callers check first; `itemId` wins if both are
 * set.
 */
function mediaTarget({ itemId, assetId }: VerbArgs): object {
  return itemId === undefined ? { type: 'asset', assetId } : { type: 'clip', itemId }
}

/** Refuses fields that belong to another form. */
function only(verb: string, form: string, args: VerbArgs, allowed: readonly string[]): void {
  // A key whose value is undefined doesn't count as a stray. With `frame` and `count` given and
  // only `count` allowed, the strays are just `frame`.
  const strays = given(args).filter((field) => !allowed.includes(field))
  if (strays.length === 0) return
  const taken = allowed.length > 0 ? ticked(allowed, ', ') : 'no other field'
  throw new VerbError(
    `${verb} ${form} takes ${taken}; ${ticked(strays, ', ')} belongs to another form of ${verb}.`,
  )
}

/**
 * Only undefined counts as missing; an empty string or 0 passes. All missing keys are named at
 * once: music make without either reads "needs `style` and `duration`".
 */
function need(verb: string, form: string, args: VerbArgs, keys: readonly string[]): void {
  const missing = keys.filter((key) => args[key] === undefined)
  if (missing.length > 0) throw new VerbError(`${verb} ${form} needs ${ticked(missing, ' and ')}.`)
}

/** The keys that have a value; false and 0 are values. */
function given(args: VerbArgs): string[] {
  return Object.keys(args).filter((key) => args[key] !== undefined)
}

/** The field without its defaults, so that a field left out reaches the tool, which applies its own. */
function optional(schema: z.ZodType): z.ZodType {
  // Peels defaults layer by layer: an optional number with default 5 inside goes from optional to
  // default to number, and comes out as a plain optional number that leaves undefined as it is.
  // Another wrapper, such as nullable, ends the peeling and stays.
  const def = defOf(schema)
  const isWrapper = def?.type === 'default' || def?.type === 'optional' || def?.type === 'prefault'
  return isWrapper ? optional(def.innerType as z.ZodType) : schema.optional()
}

/** The object schema inside its wrappers. */
export function objectOf(schema: z.ZodType): z.ZodObject {
  // The cast checks nothing, so the caller must pass a schema that has an object at its core.
  return unwrap(schema) as z.ZodObject
}

/**
 * The schema of one entry, with the entry's own rules; limits on the length of the list stay
 * behind. The argument must be a list inside its wrappers.
 */
function entryOf(list: z.ZodType): z.ZodType {
  return (unwrap(list) as z.ZodArray<z.ZodType>).element
}

/**
 * Returns a new object and leaves `args` as it was. Keys that are absent or undefined are left
 * out, so the result can be spread without overwriting something with undefined.
 */
function pick(args: VerbArgs, keys: readonly string[]): VerbArgs {
  return Object.fromEntries(
    Object.entries(args).filter(([key, value]) => value !== undefined && keys.includes(key)),
  )
}

/**
 * Puts each name between backticks: `frame` and `count` with a comma separator become "`frame`,
 * `count`".
 */
function ticked(names: readonly string[], separator: string): string {
  return names.map((name) => `\`${name}\``).join(separator)
}
