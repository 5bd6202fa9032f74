/*
 * Checks how a typed line becomes a tool call, and in which words a wrong one is refused. `parse`
 * and `run` take a line through the steps in order: find the command, read its options, then let
 * its verb check the values and choose the tool. The tables run against the real command table, so
 * a changed command name, field or summary can break a row. The later tests call the functions for
 * failures, edit operations and single options directly.
 */
import { describe, expect, it } from 'vitest'
import type { Project } from '@/document/records'
import type { EngineVerb } from '../records'
import { CliError } from './cli-error'
import type { EngineCommand } from './command-table'
import { EDIT_OPERATION_NAMES } from './contract'
import {
  captionStyleOp,
  editOperations,
  engineCommandHelp,
  engineFailure,
  engineMessage,
  failureOutput,
  helpText,
  inlineJson,
  numberOption,
  parseOptions,
  pictureReceipt,
  presetSize,
  resolveCommand,
  soundTrack,
  verbArgs,
} from './engine-cli'

/**
 * Splits at each space and knows no quotes, so a value in these lines can't hold a space: JSON is
 * written as `{"a":1}`.
 */
function parse(line: string) {
  const { command, rest } = resolveCommand(line.split(' '))
  return { command, ...parseOptions(command, rest) }
}

/**
 * The cast claims a verb, so only lines of commands that have one belong here.
 */
function run(line: string) {
  const { command, ...parsed } = parse(line)
  return verbArgs(command as EngineCommand & { verb: EngineVerb }, parsed)
}

it('knows its commands by their leading words', () => {
  expect(parse('captions style --ids a').command.name).toBe('captions style')
  expect(parse('captions --ids a').command.name).toBe('captions')
  // `--layout` is followed by another option and so reads as true; of the two `--frame` values the
  // last one stays.
  expect(parse('look --layout --frame 30 --frame 31 film.json')).toMatchObject({
    options: { layout: true, frame: '31' },
    positional: { project: 'film.json' },
  })
  // The argument of `docs` is optional, and one that was left out has no key.
  expect(parse('docs').positional).toEqual({})
})

// The rows go through the refusals in turn: no command found, an unknown option, an argument too
// many, one too few. `export` leads to `render` by way of that command's summary, and
// `--video-fps` ends in the name that it is led to. An equals sign isn't split off, so `out=a.mp4`
// as a whole is the unknown name.
it.each([
  ['project', 'Unknown command “project”. Run engine help.'],
  ['--a --b', 'Name a command. Run engine help.'],
  ['edti ops.json', 'Unknown command “edti ops.json”. Run engine help. Did you mean engine edit?'],
  ['export film.json', 'Did you mean engine render?'],
  ['render film.json --otu a.mp4', '(did you mean --out?). It takes <project>, --out, --container,'],
  [
    'render film.json --out=a.mp4',
    'engine render has no --out=a.mp4 option (did you mean --out?). It takes <project>, --out,',
  ],
  ['render film.json --video-fps 30', '(did you mean --fps?)'],
  ['validate film.json --x', 'It takes <project>.'],
  ['render a.json b.json', 'Unexpected argument “b.json”. engine render takes <project>.'],
  ['audio place [] film.JSON', 'Pass the project as --project film.JSON.'],
  ['generate hello', 'engine generate takes no argument without an option name.'],
  ['transcribe', 'engine transcribe needs <assetId>.'],
  ['look --layout film.json', 'engine look needs <project>.'],
])('refuses "%s"', (line, message) => {
  expect(() => parse(line)).toThrow(message)
  expect(() => parse(line)).toThrow(expect.objectContaining({ code: 'usage' }))
})

// The options given choose the tool: `look` reads frame 0 by default, a filmstrip for `--range` or
// `--frames`, a layer for `--item-ids` and a layout report for `--layout`. The short and the JSON
// form of a range end in the same kind of object.
it.each([
  ['look p.json', 'read_timeline_frame', { frame: 0 }],
  ['look p.json --range 0:90', 'read_filmstrip', { range: { fromFrame: 0, toFrame: 90 } }],
  [
    'look p.json --range {"fromFrame":0,"toFrame":9}',
    'read_filmstrip',
    { range: { fromFrame: 0, toFrame: 9 } },
  ],
  ['look p.json --frames 0,45,90', 'read_filmstrip', { frames: [0, 45, 90] }],
  ['look p.json --item-ids a,b --frame 3', 'read_layer_render', { itemIds: ['a', 'b'], frame: 3 }],
  ['look p.json --layout --frame 30', 'inspect_layout', { frame: 30, report: true }],
  ['source p.json --history --at-frame 3', 'get_edit_history', {}],
  ['source p.json --source-range 1.5,4', 'read_project_snapshot', {}],
  [
    'source p.json --asset-id m --source-range 1.5,4',
    'read_transcript',
    { target: { type: 'asset', assetId: 'm' }, sourceRange: { startSeconds: 1.5, endSeconds: 4 } },
  ],
  ['verify p.json --safe-area tiktok', 'verify_video', { safeArea: 'tiktok' }],
  ['verify p.json --colors #ffffff', 'verify_video', { brief: { colors: ['#ffffff'] } }],
  ['docs', 'describe_properties', {}],
  ['import Title.WOFF2', 'import_fonts', { projectFiles: ['Title.WOFF2'] }],
  ['import clip.mp4', 'import_assets', { projectFiles: ['clip.mp4'] }],
  ['music make --style launch --duration 8', 'make_music', { style: 'launch', durationSeconds: 8 }],
  ['music fit --asset-id m --at-frame 9', 'fit_music', { assetId: 'm', atFrame: 9 }],
  [
    'apply run() --recipe Title --values {"a":1}',
    'run_script',
    {
      source: 'run()',
      summary: 'Apply a script',
      recipe: { name: 'Title', values: { a: 1 } },
    },
  ],
  ['render p.json --out a.mp4', 'export_project', { fileName: 'a.mp4', format: 'mp4' }],
])('turns "%s" into a call of %s', (line, tool, args) => {
  expect(run(line).routed).toEqual({ tool, args })
})

// These lines parse, and fail only when the verb's fields or their combination are checked. A
// field is named as it is typed, while one that the command line lacks, such as
// `expectedRevision`, keeps its backticks.
it.each([
  ['look p.json --frames 0,45 --frame 3', '--frame belongs to another form of look.'],
  ['look p.json --layout false', '--layout belongs to another form of look.'],
  ['look p.json --range 90:30', '--range takes timeline frames as <from>:<to>, to after from (got "90:30")'],
  ['look p.json --count 1', '--count takes'],
  ['source p.json --history --offset 3', 'source history takes no other field; --offset belongs'],
  ['source p.json --asset-id m --source-range 4,1.5', '--source-range must be <from>,<to> seconds'],
  ['docs captions --item-type text', 'docs captions takes <topic>; --item-type belongs'],
  ['transcribe m --captions', 'transcribe captions takes `itemId`, not <assetId>.'],
  ['generate', 'generate voiceover needs --text.'],
  ['music make --style launch', 'music make needs --duration.'],
  ['apply run() --values {"a":1}', 'apply takes --values with a --recipe name.'],
  ['apply run() --history undo --entry-id e', 'apply history takes `expectedRevision`; <source> belongs'],
  ['render p.json', '--out is missing'],
  ['render p.json --out a.mp4 --lufs -14', '--lufs takes'],
  ['render p.json --out a.mp4 --container m4a', '--container takes'],
])('tells in its own words why "%s" does not fit', (line, message) => {
  expect(() => run(line)).toThrow(message)
})

it('explains itself', () => {
  const lines = helpText().split('\n')
  expect(lines[0]).toBe('engine <command> [options]')
  expect(lines.at(-1)).toContain('Exit codes: 2 usage, 3 not_found,')
  // The rows begin at index 2, after the usage and an empty line. Each match runs from the line's
  // start to its summary, so equal lengths mean one shared column; a line without the gap would
  // give undefined and make the set larger.
  const starts = lines.slice(2, 29).map((line) => /^ {2}(\S+ )+ +/.exec(line)?.[0].length)
  expect(new Set(starts).size).toBe(1)

  const help = (line: string) => engineCommandHelp(resolveCommand(line.split(' ')).command)
  expect(help('docs').split('\n')[0]).toBe('engine docs [topic] [options]')
  // The three lines are the usage, an empty one and the summary, which is all that a command
  // without verb, options and notes gets.
  expect(help('validate').split('\n')).toHaveLength(3)
  expect(help('edit')).toMatch(/^split \{id, frame\}: Split/m)
  expect(help('look')).toMatch(/^ {2}--range from:to frames +$/m)
  expect(help('look')).toMatch(/^ {2}--frames integer ≥ 0,… +$/m)
  expect(help('look')).toMatch(/^ {2}--padding 0–200 +$/m)
  expect(help('look')).toMatch(/^ {2}--at {2,}A time in seconds/m)
  // What follows the heading is the list of fields that the command line lacks; their names are
  // read up to the colon, in order.
  expect(
    help('render')
      .split('Only the app’s tool takes:\n')[1]
      ?.match(/^ {2}\w+(?=:)/gm),
  ).toEqual(['range', 'colorSpace', 'matteColor', 'expectedRevision'].map((name) => `  ${name}`))
})

it('names a failure by its exit code, and no other', () => {
  const details = { issues: [] }
  expect(failureOutput('validate', new CliError('invalid_project', 'No.', details))).toEqual({
    exitCode: 6,
    body: { ok: false, command: 'validate', error: { code: 'invalid_project', message: 'No.', details } },
  })
  // `constructor` exists on plain objects by inheritance, so a lookup that accepted inherited
  // names would find something that is no exit code. The code falls back to `engine_failed`, which
  // is 7.
  expect(failureOutput('edit', new CliError('constructor', 'No.')).exitCode).toBe(7)
  expect(engineFailure({ ok: false, code: 'toString' })).toMatchObject({
    code: 'script_failed',
    message: 'The engine refused the request.',
    details,
  })
  // Only `ok: false` counts as a failure. A list has no `ok`, and null passes `typeof` as an
  // object, so each has its own case.
  expect([engineFailure({ ok: true }), engineFailure([]), engineFailure(null)]).toEqual([
    undefined,
    undefined,
    undefined,
  ])
  // The prefix and the stack line go, while a message of two lines stays whole.
  expect(engineMessage(new Error('page.evaluate: Error: No GPU.\nTry again.\n    at draw (x.js:1)'))).toBe(
    'No GPU.\nTry again.',
  )
})

describe('edit operations', () => {
  it('pass with references to earlier answers', () => {
    const ops = [
      { op: 'addTrack', callerId: 'bg', above: { $ref: 'a#/trackId' } },
      { op: 'addEffect', itemId: 'a', gpuEffectType: 'gpu-gaussian-blur', params: { radius: 3 } },
    ]
    expect(editOperations(ops, EDIT_OPERATION_NAMES)).toBe(ops)
  })

  // The first three rows fail before any field is looked at: no list, an entry without an `op`, a
  // name in the wrong case. For null, the missing `op` prints as undefined.
  it.each([
    [{}, 'Operations are a JSON list.'],
    [[null], 'Operation 1 is undefined, not an op engine apply takes: addText,'],
    [[{ op: 'addtext' }], '(did you mean "addText"?)'],
    [[{ op: 'split', id: 'a', frame: -1 }], 'Operation 1 (split): `frame` takes'],
    [[{ op: 'setTransform', id: 'a', transform: {} }], 'transform must not be empty'],
    [[{ op: 'addEffect', itemId: 'a', gpuEffectType: 'blur' }], 'Operation 1 (addEffect): `gpuEffectType`'],
    [[{ op: 'addEffect', id: 'a', effect: 'gpu-invert' }], '(addEffect): `itemId` is missing'],
    [[{ op: 'addKeyframe', itemId: 'a', property: 'effect:e:amount', frame: 0, value: 1 }], '`property`'],
  ])('%j are refused', (ops, message) => {
    expect(() => editOperations(ops, EDIT_OPERATION_NAMES)).toThrow(message)
  })

  it('are told apart at most eight times', () => {
    // Each bare `split` lacks its fields and brings at least one issue, so ten or more lines are
    // cut to eight: seven with a line break and a last one without.
    const ops = Array.from({ length: 10 }, () => ({ op: 'split' }))
    const failure = () => editOperations(ops, EDIT_OPERATION_NAMES)
    expect(failure).toThrow(
      expect.objectContaining({ message: expect.stringMatching(/^([^\n]+\n){7}[^\n]+$/) }),
    )
  })

  it('restyle captions only with something to change', () => {
    // The blank entry in `a, ,b` is dropped, and options that weren't given leave no key in the
    // operation.
    expect(captionStyleOp({ ids: 'a, ,b', 'center-y': '80' })).toEqual({
      op: 'setCaptionStyle',
      ids: ['a', 'b'],
      centerYPercent: 80,
    })
    expect(() => captionStyleOp({ ids: 'a' })).toThrow('Say what to change')
    expect(() => captionStyleOp({ color: '#ffffff' })).toThrow('Pass --ids')
  })
})

it('reads single options', () => {
  expect(numberOption({ frame: true }, 'frame')).toBe(1)
  expect(numberOption({}, 'fps', 30)).toBe(30)
  expect(() => numberOption({ frame: '12px' }, 'frame')).toThrow('--frame must be a number.')
  expect(presetSize('4K')).toEqual([3840, 2160])
  expect(() => presetSize('21:9')).toThrow('16:9, 9:16, 1:1, 4:5, 4k.')
  // The second argument answers whether a file of that name exists; where one does, the text is
  // not taken as JSON.
  expect(inlineJson(' [1] ', () => false)).toBe('[1]')
  expect(inlineJson('[1]', () => true)).toBeUndefined()
  // Both tracks share a name, so the kind must decide; the lower-case `music` matches neither and
  // asks for a new track.
  const tracks = [
    { id: 'v', kind: 'video', name: 'Music' },
    { id: 'a', kind: 'audio', name: 'Music' },
  ]
  const project = { timeline: { tracks } } as Project
  expect(soundTrack(project, 'Music').target).toEqual({ type: 'existing', trackId: 'a' })
  expect(soundTrack(project, 'music').target).toEqual({ type: 'new', name: 'music' })
})

it('tells whether a path holds another picture than before', () => {
  const [one, other] = [Buffer.from('one'), Buffer.from('other')]
  // The digest is the first 12 hex digits of a SHA-256, and the same bytes in another buffer count
  // as unchanged.
  const { digest } = pictureReceipt(one)
  expect(digest).toMatch(/^[0-9a-f]{12}$/)
  expect(pictureReceipt(one, Buffer.from('one'))).toEqual({ digest, unchanged: true })
  expect(pictureReceipt(one, other)).toEqual({ digest, replaced: expect.any(String) })
})
