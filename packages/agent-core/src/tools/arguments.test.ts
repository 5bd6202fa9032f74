/*
 * Checks the argument schemas of the tool catalogue against tables of calls; it parses arguments
 * and runs no tool. FAMILIES holds, under a heading, calls that must be taken and calls that must
 * be refused, many of them built from the small fixtures above it. The loop at the end turns each
 * row into one test: a taken call is compared with what the schema hands on, and a refused one
 * with the issues it raises. Fixtures are spread into rows far below, so changing one can shift
 * what those rows test.
 */
import { describe, expect, it } from 'vitest'
import { toolSchemas } from './catalogue'
import type { ToolName } from './names'

/**
 * Values are unknown so that calls a schema must refuse still compile, while the tool's name is
 * checked against ToolName.
 */
type Args = Record<string, unknown>

/** A call and what the tool then receives beside it. */
type Accepted = [tool: ToolName, args: Args, received?: Args]

/** A call and an issue that it raises, as "path: message"; the message may be left out. */
type Refused = [tool: ToolName, args: Args, issue: string]

/**
 * Has the form of a UUID and serves both as draftId and as operationId. The refused row with
 * `draft` in its place shows that a plain word does not pass as a draftId, so a replacement should
 * keep this form.
 */
const draftId = '7f1f2a52-2a35-4f0e-9d1b-0d3b3c1a9f11'
/**
 * Comes to 64 characters, 2 × 32, all of them hexadecimal digits. It stands for the sourceHash of
 * a draft and for the transcriptVersion of a clip, and the `remove_fillers` row needs it to be
 * accepted.
 */
const version = 'a1'.repeat(32)
/**
 * Spread into the rows of tools that expect a revision. `find_retakes` leaves it out to raise
 * `expectedRevision:`, and `undo_edit` passes it alone to raise `entryId:`.
 */
const revision = { expectedRevision: 3 }
/**
 * The base of rows that also carry a summary. Keys written after the spread win, which is how a
 * row puts 200 letters in place of `Change it`, or 301 to raise `summary:`.
 */
const edit = { ...revision, summary: 'Change it' }
/**
 * Ends at 90, the durationFrames of the scene below. Rows pass it whole under `range`, spread it
 * into a timeline target, or set it beside `frames`, where `read_filmstrip` has to refuse the
 * pair.
 */
const range = { fromFrame: 0, toFrame: 90 }
/**
 * Gives distinct ids counted from zero: ids(2) is clip-0 and clip-1. Rows use the count to stand
 * on either side of a limit: `matte_person` takes 20 and refuses 21, and `reorder_clips` takes 2
 * and refuses 1.
 */
const ids = (count: number) => Array.from({ length: count }, (_, index) => `clip-${index}`)
/**
 * frames(48) runs from 0 to 47, in order and without repeats. The numbers also build names:
 * frames(25) becomes the settings p0 to p24, one more than the 24 that `generate_media` allows.
 */
const frames = (count: number) => Array.from({ length: count }, (_, index) => index)
/**
 * Fills a list with one value up to a length. All places hold the very same object, not clones, so
 * a change to one would show in the others.
 */
const copies = (count: number, value: unknown) => Array.from({ length: count }, () => value)

/**
 * A complete scene of 90 frames at 30 fps, so three seconds, with css, javascript and controls
 * present but empty. `preview_graphic` has to take it whole as its source, and the comparison then
 * expects these keys back with the same values, so a key that the schema drops or alters cannot be
 * added here.
 */
const scene = {
  version: 1,
  kind: 'html',
  name: 'Title',
  width: 1920,
  height: 1080,
  fps: 30,
  durationFrames: 90,
  html: '<h1>Hi</h1>',
  css: '',
  javascript: '',
  controls: [],
}
/**
 * What the `create_graphic` rows share, without a source. A row adds one, a placeholder or a
 * sequenceFile, to be taken, and two, such as a placeholder with a sourceFile, to be refused. A
 * source placed in here would break the accepted rows.
 */
const placed = { ...edit, atFrame: 0, target: { type: 'new', name: 'Titles' } }
/**
 * Its 30 frames are the bound for the beats. A beat at 0 passes, one at 30 already lies outside,
 * and the starts 0, 0 and 9, 4 fail because they do not rise. If this length grows, the refused
 * beat at 30 has to move along.
 */
const placeholder = { name: 'Intro', durationFrames: 30 }
/**
 * Complete as it stands: the schema takes it and adds the language `en`. Refused rows disturb it,
 * by setting voiceId to undefined or by adding an avatar with its own audioAssetId, since text to
 * speak and a finished recording exclude each other.
 */
const speech = { operationId: draftId, text: 'Hello', voiceId: 'anna' }
/**
 * One presenter, but nothing to say: with just an operationId it is refused, and with an
 * audioAssetId it is taken and gets the resolution `480p`.
 */
const avatar = { actorId: 'mia' }
/**
 * Spread behind `type` into a single operation, which `copies` then repeats. The two
 * `edit_motion_tracks` rows thus differ in count alone, 8 against 9, and the refusal can come only
 * from the length.
 */
const frameOfTrack = { itemId: 'clip-1', at: { x: 4, y: 5 } }

/**
 * The key is just a heading for the test report. A third entry in an accepted row lists what the
 * schema changes or adds, such as ` Run it? ` coming back trimmed. In a refused row it is the
 * beginning of an issue: `details:` pins down the path alone, while `params: At most 24 settings.`
 * pins the message too, so rewording that message in the schema breaks the row. Rows that share
 * one message are built with `map`.
 */
const FAMILIES: Record<string, { accepted: Accepted[]; refused: Refused[] }> = {
  conversation: {
    accepted: [
      ['ask_user', { title: 'Which?', fields: [{ type: 'text', id: 'a', label: 'Name' }] }],
      ['request_agent_access', { summary: ' Run it? ', details: ['ls'] }, { summary: 'Run it?' }],
    ],
    refused: [
      ['request_agent_access', { summary: 'Run it?', details: [] }, 'details:'],
      [
        'request_agent_access',
        { summary: 'Run it?', details: ['ls'], programs: copies(13, 'ls') },
        'programs:',
      ],
    ],
  },
  graphics: {
    accepted: [
      ['import_graphic_resources', {}, { maxFiles: 16 }],
      ['stage_graphic_source', { draftId, offset: 0, text: ' a ' }, { text: ' a ', finish: false }],
      ['preview_graphic', { ...revision, source: scene, frames: [0] }, { values: {} }],
      ['create_graphic', { ...placed, placeholder: { ...placeholder, beats: [{ frame: 0, title: 'In' }] } }],
      ['create_graphic', { ...placed, sequenceFile: 'authoring/sequence.json', values: {} }],
      ['revise_graphic', { ...edit, itemId: 'g', values: { title: 'New' } }],
      ['read_graphic', { itemId: 'g' }, { offset: 0, limit: 16_000 }],
      ['set_graphic_inputs', { ...revision, itemId: 'g', matte: null }],
      [
        'edit_graphic',
        {
          ...revision,
          operations: [
            { type: 'set_parts', itemId: 'g', parts: [{ partId: 'logo', x: null, scale: 2 }] },
            { type: 'retime', itemId: 'g', beats: { reveal: 12 } },
          ],
        },
      ],
    ],
    refused: [
      ['stage_graphic_source', { draftId: 'draft', offset: 0, text: 'a' }, 'draftId:'],
      [
        'preview_graphic',
        { ...revision, frames: [0] },
        ': Supply exactly one source, sourceFile or completed sourceDraft.',
      ],
      [
        'preview_graphic',
        { ...revision, frames: [0], sourceDraft: { draftId, sourceHash: version }, sourceScene: 'intro' },
        ': sourceScene requires a sequence manifest in sourceFile.',
      ],
      ['preview_graphic', { ...revision, frames: [0], sequenceFile: 'sequence.json' }, ': Unrecognized key'],
      [
        'create_graphic',
        { ...placed, placeholder, sourceFile: 'scene.json' },
        ': Supply exactly one source, sourceFile, sequenceFile, placeholder or completed sourceDraft.',
      ],
      [
        'create_graphic',
        { ...placed, sequenceFile: 'sequence.json', values: { title: 'Hi' } },
        ': Set sequence values on each scene in the manifest.',
      ],
      ...[[0, 0], [30], [9, 4]].map(
        (starts): Refused => [
          'create_graphic',
          {
            ...placed,
            placeholder: { ...placeholder, beats: starts.map((frame) => ({ frame, title: 'Beat' })) },
          },
          'placeholder.beats: Give beats in order, each starting inside the placeholder.',
        ],
      ),
      [
        'revise_graphic',
        { ...edit, itemId: 'g', source: scene, sourceEdits: [{ field: 'css', find: 'a', replace: 'b' }] },
        ': Supply at most one source, sourceFile, sourceDraft or sourceEdits.',
      ],
      ...[{ field: 'module' }, { field: 'css', module: 'a.js' }, { module: 'a.js' }].map(
        (part): Refused => [
          'read_graphic',
          { itemId: 'g', ...part },
          ': A module name is required only for a module source read.',
        ],
      ),
      [
        'set_graphic_inputs',
        { ...revision, itemId: 'g', matte: undefined },
        ': Name at least one of matte, track, words or beats (null removes one).',
      ],
      [
        'edit_graphic',
        {
          ...revision,
          operations: [{ type: 'set_parts', itemId: 'g', parts: [{ partId: 'a', reset: false }] }],
        },
        'operations.0.parts.0.reset:',
      ],
    ],
  },
  generation: {
    accepted: [
      ['generate_voiceover', speech, { language: 'en' }],
      [
        'generate_voiceover',
        { operationId: draftId, avatar: { ...avatar, audioAssetId: 'take' } },
        { avatar: { ...avatar, audioAssetId: 'take', resolution: '480p' } },
      ],
      ['generate_media', { operationId: draftId, modelId: 'image.fast-1' }, { params: {}, references: [] }],
      ['search_stock', { kind: 'video', query: ' sea ' }, { query: 'sea', page: 1, limit: 12 }],
    ],
    refused: [
      ['generate_voiceover', { ...speech, voiceId: undefined }, ': Give text and voiceId.'],
      [
        'generate_voiceover',
        { operationId: draftId, avatar },
        ': Give text and voiceId, or audioAssetId for an audio file the presenter speaks.',
      ],
      [
        'generate_voiceover',
        { ...speech, avatar: { ...avatar, audioAssetId: 'take' } },
        ': audioAssetId is what the presenter says: leave out text and voiceId.',
      ],
      ...[{}, { actorId: 'mia', imageAssetId: 'photo' }].map(
        (presenter): Refused => [
          'generate_voiceover',
          { ...speech, avatar: presenter },
          ': Give the avatar one presenter: actorId (quobrix avatar list) or imageAssetId.',
        ],
      ),
      [
        'generate_media',
        {
          operationId: draftId,
          modelId: 'image.fast',
          params: Object.fromEntries(frames(25).map((index) => [`p${index}`, index])),
        },
        'params: At most 24 settings.',
      ],
      ['generate_media', { operationId: draftId, modelId: 'Image.fast' }, 'modelId:'],
    ],
  },
  audio: {
    accepted: [
      ['measure_audio', { assetId: 'a' }, { silenceDb: -40, minSilenceSeconds: 0.3 }],
      ['read_waveform', { target: { type: 'timeline', ...range } }, { mode: 'music', columns: 60 }],
      [
        'make_music',
        { style: 'launch', durationSeconds: 30.5 },
        { energy: 'medium', ending: 'ring', seed: 1 },
      ],
      [
        'generate_sfx',
        { ...revision, kind: 'pop' },
        { pitch: 0, brightness: 0.5, intensity: 0.7, seed: 1, target: { type: 'new' } },
      ],
      [
        'fit_music',
        { ...revision, assetId: 'a' },
        { atFrame: 0, target: { type: 'new', name: 'Music' }, role: 'music', markers: 'bars' },
      ],
      ['normalize_audio', { ...revision, itemIds: ['a'] }, { targetLufs: -16 }],
    ],
    refused: [
      ['analyze_audio', { target: { type: 'asset', assetId: 'a' }, detail: ['tempo'] }, 'detail.0:'],
      ['make_music', { style: 'launch', durationSeconds: 2.9 }, 'durationSeconds:'],
      ['generate_sfx', { ...revision, kind: 'boom' }, 'kind:'],
      [
        'generate_sfx',
        { ...revision, kind: 'pop', atFrames: [4], on: 'cuts' },
        ': Give atFrames or on, not both.',
      ],
      [
        'place_audio',
        { ...revision, target: { type: 'new' }, clips: [{ assetId: 'a' }] },
        'clips.0: Give each clip exactly one of atFrame or alignTo.',
      ],
    ],
  },
  finishing: {
    accepted: [
      [
        'edit_properties',
        { ...edit, summary: 'x'.repeat(200), edits: [{ itemIds: ['a'], set: { opacity: 0.5 } }] },
        { override: false },
      ],
      [
        'apply_presets',
        {
          ...edit,
          operations: copies(24, { type: 'apply_preset', itemIds: ['a'], presetId: 'text:waterfall' }),
        },
        { override: false },
      ],
      [
        'list_finishing_options',
        { category: 'shaders', shaderId: 'library:old-film' },
        { offset: 0, limit: 20 },
      ],
    ],
    refused: [
      [
        'edit_properties',
        { ...edit, edits: [{ itemIds: ['a'], set: {} }] },
        'edits.0.set: Set at least one property.',
      ],
      ['finish_timeline', { ...edit, operations: [] }, 'operations:'],
      [
        'apply_presets',
        {
          ...edit,
          operations: [
            {
              type: 'apply_transition_preset',
              leftItemId: 'a',
              rightItemId: 'b',
              presetId: 'transition:whip-push',
              durationFrames: 301,
            },
          ],
        },
        'operations.0.durationFrames:',
      ],
      ['list_finishing_options', { category: 'shaders', shaderId: 'library:Film' }, 'shaderId:'],
      ['inspect_finishing', { ...revision, itemIds: ids(21) }, 'itemIds:'],
    ],
  },
  scripts: {
    accepted: [
      ['run_script', { ...edit, source: ' rect() ' }, { source: ' rect() ', override: false }],
      ['regenerate_recipe', { ...edit, recipeId: 'r' }],
    ],
    refused: [
      ['run_script', { ...edit, source: 'rect()', recipe: {} }, 'recipe.name:'],
      ['run_script', { ...edit, source: 'rect()', safeArea: 'square' }, 'safeArea:'],
      ['regenerate_recipe', { ...edit, recipeId: 'r', values: { '1st': 2 } }, 'values.1st:'],
    ],
  },
  project: {
    accepted: [
      ['read_project', { plan: {} }],
      ['import_assets', {}, { maxFiles: 5 }],
      ['import_assets', { projectFiles: ['authoring/render.mp4'] }],
      [
        'import_assets',
        { page: { url: ' https://example.org/a ' } },
        { page: { url: 'https://example.org/a', maxScreens: 6, scrollSeconds: 0 } },
      ],
      ['analyze_media', { resume: true }],
      ['analyze_media', { assetIds: ['a'], resume: false }],
      ['search_media_observations', { query: 'dog' }, { kind: 'all', mode: 'auto', limit: 12 }],
    ],
    refused: [
      ['read_project', { plan: { versions: true, all: true } }, 'plan: Unrecognized key'],
      ['read_pointed_targets', { itemIds: ['a'] }, ': Unrecognized key'],
      ['organize_assets', { ...edit, summary: 'x'.repeat(301), operations: [] }, 'summary:'],
      [
        'import_assets',
        { link: { url: 'https://example.org/a' }, projectFiles: ['a.mp4'] },
        ': Import one source at a time: projectFiles, sequenceFolder, link or page.',
      ],
      ['import_assets', { link: { url: 'file:///etc/passwd' } }, 'link.url: a full http(s) link'],
      [
        'import_assets',
        { projectFiles: ['authoring/../../secret'] },
        'projectFiles.0: Use a relative resource path without traversal.',
      ],
      ...[{}, { assetIds: ['a'], resume: true }].map(
        (args): Refused => [
          'analyze_media',
          args,
          ': Provide assetIds for a new analysis or resume=true for the saved queue.',
        ],
      ),
      [
        'understand_media',
        { assetIds: ['a'], notes: [{ assetId: 'a', shot: 1, text: 'A dog' }] },
        ': Save notes on their own, after the shots are understood.',
      ],
    ],
  },
  delivery: {
    accepted: [
      ['export_lut', { ...revision, itemId: 'a', fileName: ' grade ' }, { fileName: 'grade', size: 33 }],
      [
        'export_project',
        { ...revision, format: 'mp4', fileName: 'film', range },
        { quality: 'high', maxSize: 1080, captions: 'burn', colorSpace: 'srgb' },
      ],
      ['preview_timeline', { ...revision, range: { fromFrame: 90, toFrame: 90 } }],
    ],
    refused: [
      ['export_lut', { ...revision, itemId: 'a', fileName: 'grade', size: 32 }, 'size:'],
      [
        'export_project',
        { ...revision, format: 'mp4', fileName: 'film', range, matteColor: '#11223344' },
        'matteColor: use #rrggbb',
      ],
      ['export_project_bundle', { ...revision, fileName: '../film' }, 'fileName:'],
      ['preview_timeline', { ...revision, range: { fromFrame: 0, toFrame: 0 } }, 'range.toFrame:'],
    ],
  },
  pictures: {
    accepted: [
      ['read_source_frame', { ...revision, assetId: 'a', atSeconds: 2.5 }, { maxSize: 768 }],
      ['inspect_layout', { ...revision, frame: 0 }, { report: false, contrast: true }],
      ['read_filmstrip', { ...revision, frames: frames(48) }, { count: 12, cellSize: 384 }],
    ],
    refused: [
      ['read_source_frame', { ...revision, assetId: 'a', atSeconds: Number.POSITIVE_INFINITY }, 'atSeconds:'],
      [
        'read_contact_sheet',
        { ...revision, target: { type: 'shots', assetId: 'a', timesSeconds: [1, 2] } },
        'target: Unrecognized key',
      ],
      ['verify_video', { ...revision, brief: { duration: 30 } }, 'brief: Unrecognized key'],
      ['verify_video', { ...revision, waivers: [{ code: 'overlap', reason: ' ok ' }] }, 'waivers.0.reason:'],
      ['read_filmstrip', { ...revision, frames: [0, 1], range }, 'range: Give frames or range, not both.'],
      [
        'read_filmstrip',
        { ...revision, range: { fromFrame: 9, toFrame: 9 } },
        'range.toFrame: range.toFrame must be after range.fromFrame.',
      ],
    ],
  },
  clips: {
    accepted: [
      ['reorder_clips', { ...revision, itemIds: ids(2) }],
      ['convert_to_shapes', { ...revision, itemId: 'a', trace: {} }],
      ['trace_into_layers', { ...revision, assetId: 'a' }, { as: 'auto', text: true, cutouts: true }],
      ['close_gap', { ...revision, trackId: 't', fromFrame: 5, toFrame: 5 }],
    ],
    refused: [
      ['reorder_clips', { ...revision, itemIds: ids(1) }, 'itemIds:'],
      ['freeze_frame', { ...revision, itemId: 'a', atFrame: 0, durationFrames: 601 }, 'durationFrames:'],
      ...[{}, { itemId: 'a', assetId: 'b' }].map(
        (picture): Refused => [
          'trace_into_layers',
          { ...revision, ...picture },
          ': Name one of itemId (an image clip) or assetId (a picture in the media library).',
        ],
      ),
      ['join_clips', { ...revision, itemIds: ids(3) }, 'itemIds:'],
      [
        'edit_timeline',
        { ...edit, operations: copies(25, { type: 'ungroup', itemIds: ['a'] }) },
        'operations:',
      ],
    ],
  },
  tracking: {
    accepted: [
      ['edit_motion_tracks', { ...revision, operations: copies(8, { type: 'point', ...frameOfTrack }) }],
      ['read_footage', {}],
    ],
    refused: [
      [
        'edit_motion_tracks',
        { ...revision, operations: copies(9, { type: 'point', ...frameOfTrack }) },
        'operations:',
      ],
      ['read_footage', { itemIds: [] }, 'itemIds:'],
    ],
  },
  history: {
    accepted: [['get_edit_history', {}, { limit: 10 }]],
    refused: [
      ['undo_edit', revision, 'entryId:'],
      ['inspect_export', { range }, ': Unrecognized key'],
    ],
  },
  mattes: {
    accepted: [
      ['matte_person', { ...revision, itemIds: ids(20) }, { cutOut: false }],
      ['lift_subject', { ...revision, itemId: 'a', x: 0, y: 1 }, { cutOut: true }],
      ['place_behind_subject', { ...revision, itemIds: ['a'], subjectId: null }],
      ['refine_matte', { ...revision, itemId: 'a' }, { strokes: [], clearStrokes: false }],
      ['read_faces', { itemId: 'a', offset: 1e9 }, { sampleFps: 1, landmarks: false, limit: 30 }],
    ],
    refused: [
      ['matte_person', { ...revision, itemIds: ids(21) }, 'itemIds:'],
      ['place_behind_subject', { ...revision, itemIds: ['a'] }, 'subjectId:'],
      ['matte_box', { ...revision, itemId: 'a', box: [0, 0, 1] }, 'box:'],
      [
        'refine_matte',
        { ...revision, itemId: 'a', strokes: [{ mode: 'add', points: [] }] },
        'strokes.0.points:',
      ],
    ],
  },
  speech: {
    accepted: [
      [
        'transcribe_media',
        { ...revision, target: { type: 'asset', assetId: 'a' } },
        { language: 'auto', refresh: false },
      ],
      ['read_transcript', { target: { type: 'clip', itemId: 'a' }, offset: 20 }, { limit: 60, lines: false }],
      [
        'remove_fillers',
        { ...revision, targets: [{ itemId: 'a', transcriptVersion: version }] },
        { preset: 'conservative' },
      ],
      ['add_captions', { ...revision, itemIds: ['a'], language: 'pt-BR' }, { outputMode: 'native' }],
      ['set_caption_look', { ...revision, itemIds: ['a'], look: '  native  ' }, { look: 'native' }],
    ],
    refused: [
      ['find_retakes', { query: 'hello', targets: [{ itemId: 'a' }] }, 'expectedRevision:'],
      ['add_captions', { ...revision, itemIds: ['a'], language: 'en_US' }, 'language:'],
      ['set_caption_look', { ...revision, itemIds: ['a'], look: 'native', cueIds: [] }, 'cueIds:'],
      ['follow_captions', { ...revision, itemIds: ['a'], smoothing: 2.5 }, 'smoothing:'],
    ],
  },
  lists: {
    accepted: [
      ['list_assets', { query: ' '.repeat(200), folderId: null }, { offset: 0, limit: 40 }],
      ['list_compositions', { sequences: true }, { offset: 0, limit: 40 }],
      ['read_project_snapshot', { limit: 1000 }, { offset: 0 }],
    ],
    refused: [
      ['list_assets', { folderId: '' }, 'folderId:'],
      ['describe_properties', { itemType: 'camera' }, 'itemType:'],
      ['select_clips', { itemIds: ids(101) }, 'itemIds:'],
      ['seek_to', { frame: 100_000_001 }, 'frame:'],
    ],
  },
}

describe.each(Object.entries(FAMILIES))('%s', (_family, { accepted, refused }) => {
  // A row without a third entry leaves `received` undefined, and the default then makes the
  // expectation equal to the arguments themselves. The title shows the tool and the row's index,
  // which tells apart several rows of the same tool.
  it.each(accepted)('%s takes call %#', (tool, args, received = {}) => {
    // `parse` throws on a refused call, and that fails the test. The later spread wins key by key
    // at the top level only: ` grade ` is replaced by `grade`, but a nested object such as `page`
    // has to be written out whole in `received`. `toMatchObject` lets the result hold further
    // keys, so a default that a row does not list does not fail it.
    expect(toolSchemas[tool].parse(args)).toMatchObject({ ...args, ...received })
  })

  it.each(refused)('%s refuses call %#', (tool, args, issue) => {
    // `safeParse` reports instead of throwing. A call that the schema takes has no error, so the
    // list is empty, the search below finds nothing and the test fails.
    const issues = toolSchemas[tool].safeParse(args).error?.issues ?? []
    // Path steps are joined with dots, array places included, as in `operations.0.parts.0.reset:`.
    // An issue on the call as a whole has an empty path, so its text starts with the colon, as in
    // `: Unrecognized key`.
    const told = issues.map(({ path, message }) => `${path.join('.')}: ${message}`)
    // One matching issue is enough, whatever else the call raises. Because the colon closes the
    // path, `recipe:` would not match an issue at `recipe.name`. The second argument prints all
    // issues when the search fails, which shows what the schema said instead.
    expect(
      told.find((text) => text.startsWith(issue)),
      told.join('\n'),
    ).toBeDefined()
  })
})
