/*
 * Drives whole command lines through `runCommandLine` with a fake host, then checks the exit code,
 * the printed text and the tool calls that reached the host. `run` turns a line into words,
 * `hostWith` builds the host around a function that answers its tool calls, and `receiptOf`
 * completes the few facts a test gives into a full receipt. The host's `readFile` looks into the
 * map `files`, which all tests here share and nothing empties, so a test sets the paths it needs
 * before it runs its line.
 */
import { describe, expect, it, vi } from 'vitest'
import { z } from 'zod'
import type { ToolReceipt } from '../records'
import type { ToolName } from '../tools/names'
import type { CallOutcome, CommandLineHost } from './host'
import { runCommandLine } from './run'

/**
 * Stands in for the disk, keyed by the very path the code under test asks for. Entries outlive the
 * test that set them, so a test that reuses a path must set it again, and gone.json has to stay
 * out: two tests count on it being absent.
 */
const files = new Map<string, string>()

/**
 * An answer is either a few receipt fields, given bare and not under `receipt`, or an outcome of
 * another kind. With no answer function, a call gets a plain successful receipt. `call` is a mock,
 * so tests can read its tool, arguments and sequence afterwards.
 */
function hostWith(answer: (tool: ToolName, args: object) => Partial<ToolReceipt> | CallOutcome = () => ({})) {
  return {
    call: vi.fn<CommandLineHost['call']>(async (tool, args) => {
      const outcome = answer(tool, args)
      // The keys `waiting` and `result` mark a finished outcome that goes back as it is. Whatever
      // else comes is taken as receipt facts and wrapped.
      if ('waiting' in outcome || 'result' in outcome) return outcome
      return { receipt: receiptOf(tool, outcome as Partial<ToolReceipt>) }
    }),
    readFile: async (path: string) => {
      const text = files.get(path)
      // Tests match this wording, both as a thrown error and inside the text that `check` prints.
      if (text === undefined) throw new Error(`No file ${path}.`)
      return text
    },
  } satisfies CommandLineHost
}

function receiptOf(tool: ToolName, facts: Partial<ToolReceipt>): ToolReceipt {
  const receipt = { version: 1, runId: 'run', callId: 'call', tool, status: 'success' } as const
  // The facts are spread last, so they win over the defaults: `{ status: 'stale' }` replaces the
  // success above. Revision 4 shows up in expected outputs further down.
  return { ...receipt, summary: 'Done.', revision: 4, changedItemIds: [], ...facts }
}

async function run(line: string | string[], host: CommandLineHost = hostWith()) {
  // The split knows no quotes. A word that holds a space, such as JSON, has to come in an array.
  return runCommandLine(typeof line === 'string' ? line.split(' ') : line, host)
}

describe('a command', () => {
  it('becomes one tool call, and its receipt one JSON object', async () => {
    // Sixty numbers from 0 to 29.5 in steps of a half. They are expected on one line however long
    // it gets, while the two sections, with names of 150 and 180 letters, take a line each.
    const beats = Array.from({ length: 60 }, (_, beat) => beat / 2)
    const sections = [
      { name: 'verse'.repeat(30), at: 0 },
      { name: 'chorus'.repeat(30), at: 8 },
    ]
    // The name of the operation stands here alone and inside a sentence. The bare label is
    // expected back unchanged, while the note and the receipt's summary must name the command
    // instead, since that is what a reader of the terminal can type.
    const clips = [{ label: 'set_volume', note: 'Too loud: use set_volume.' }]
    const data = { beats, sections, clips }
    const host = hostWith(() => ({ summary: 'Ran set_volume.', changedItemIds: ['a'], data }))
    // Covers how flags become values: `--item-ids a` a list of one, `-6` a number in spite of its
    // dash, and `--sequence` no argument of the tool but the third parameter of the host's `call`.
    const { exit, text } = await run('audio volume --item-ids a --volume-db -6 --sequence Main', host)
    const operations = [{ type: 'set_volume', itemIds: ['a'], volumeDb: -6 }]
    // No `--summary` was given, so the call is expected to carry this text by default.
    const args = { summary: "Set clips' volume in dB (0 is unity).", operations }
    expect(host.call.mock.calls).toEqual([['edit_timeline', args, 'Main']])
    expect(exit).toBe(0)
    // Compared as text and not parsed, because the line breaks and spacing are what is tested.
    expect(text).toBe(`{
  "ok": true,
  "command": "audio volume",
  "status": "success",
  "summary": "Ran quobrix audio volume.",
  "revision": 4,
  "changed": ["a"],
  "data": {
    "beats": [${beats.join(', ')}],
    "sections": [
      {"name": "${'verse'.repeat(30)}", "at": 0},
      {"name": "${'chorus'.repeat(30)}", "at": 8}
    ],
    "clips": [{"label": "set_volume", "note": "Too loud: use quobrix audio volume."}]
  }
}`)
  })

  // A no-op counts as success. Stale and denied end with 1, which keeps them apart from 2, the
  // exit for a command line that was wrong in itself.
  it.each([
    ['no-op', 0],
    ['stale', 1],
    ['denied', 1],
  ] as const)('with the status %s ends with %i', async (status, exit) => {
    const result = await run(
      'project save',
      hostWith(() => ({ status })),
    )
    expect(result.exit).toBe(exit)
    expect(JSON.parse(result.text)).toMatchObject({ ok: exit === 0, status })
  })

  it('that fails its schema never reaches the host', async () => {
    const host = hostWith()
    const result = await run('clip trim --item-id a --edge front --frames 3', host)
    // A usage mistake is answered in plain text, not JSON, and names the flag as well as the
    // argument.
    expect(result).toEqual({
      exit: 2,
      text: '`edge` takes "start" or "end"; got "front". (--edge)\nquobrix clip trim --help lists its flags. Nothing ran.',
    })
    expect(host.call).not.toHaveBeenCalled()
  })

  it('shows the pictures that the host saved', async () => {
    const images: ToolReceipt['images'] = [
      { id: 'a', mimeType: 'image/png', width: 1, height: 1, data: '', alt: '' },
    ]
    // The paths that `saveImages` returns take the place of the image records in the printed JSON.
    const host = { ...hostWith(() => ({ images })), saveImages: () => ['frame.png'] }
    expect(JSON.parse((await run('look frame --frame 3', host)).text).images).toEqual(['frame.png'])
  })

  it('that goes on in the editor is waited for by its id', async () => {
    const host = {
      ...hostWith(() => ({ waiting: 'w1', progress: 'on the export' })),
      // The receipt carries another name in `tool`, yet the printed command must be `wait`, the
      // one that was typed.
      wait: async () => ({ receipt: receiptOf('project save' as ToolName, {}) }),
    }
    const started = await run('project save', host)
    // Exit 75 marks work that still goes on: `ok` is false, but the text holds the ID that `wait`
    // takes.
    expect(started.exit).toBe(75)
    expect(JSON.parse(started.text)).toMatchObject({ ok: false, waiting: 'w1' })
    expect(started.text).toContain('Still running: on the export. It goes on')
    expect(JSON.parse((await run('wait w1', host)).text)).toMatchObject({ ok: true, command: 'wait' })
    expect((await run('wait', host)).exit).toBe(2)
  })
})

describe('undo and redo', () => {
  it('take the next entry of the history', async () => {
    // The history has one entry to undo and none to redo, so the two commands take different roads
    // through the same answer.
    const host = hostWith((tool) =>
      tool === 'get_edit_history' ? { data: { undo: [{ entryId: 'e1' }], redo: [] } } : {},
    )
    expect((await run('undo', host)).exit).toBe(0)
    expect(host.call).toHaveBeenLastCalledWith('undo_edit', { entryId: 'e1' }, undefined)
    expect(await run('redo', host)).toEqual({
      exit: 1,
      text: JSON.stringify({ ok: false, command: 'redo', summary: 'Nothing to redo.' }, null, 2),
    })
    // Undo makes two calls, one to read the history and one with the entry's ID. Redo makes only
    // the first, finds nothing and stops.
    expect(host.call).toHaveBeenCalledTimes(3)
  })
})

describe('a command line', () => {
  // The words come as arrays, since one row has none at all. With `--help` the flag is dropped and
  // the rest looked up: `clip trim` gives that command's page, while the leftover `--item-id a`
  // leads to the page of the group. `__proto__` must count as an unknown word and not find an
  // inherited member. The rows for docs, toolbelt and wait rely on the fake host lacking those
  // abilities.
  it.each<[string[], number, RegExp]>([
    [[], 0, /^quobrix edits/],
    [['-h'], 0, /^quobrix edits/],
    [['help', 'undo'], 0, /^quobrix undo/],
    [['clip', 'trim', '--help'], 0, /^quobrix clip trim/],
    [['clip', 'trim', '--item-id', 'a', '--help'], 0, /^quobrix clip: /],
    [['search', 'trim', 'clip'], 0, /^quobrix clip trim/],
    [['clip'], 2, /^quobrix clip: /],
    [['trim', 'clip'], 2, /^No command "trim clip"\. Did you mean: clip trim, .* quobrix search <words>/],
    [['__proto__'], 2, /^No command "__proto__"\. quobrix search <words> finds commands\.$/],
    [['docs', 'sound'], 2, /^No guide "sound"\. quobrix docs lists them\.$/],
    [['toolbelt'], 1, /^The toolbelt comes with the Quobrix Mac app/],
    [['wait', 'w1'], 2, /^quobrix wait <id> takes the ID/],
  ])('%j ends with %i', async (words, exit, text) => {
    const result = await run(words)
    expect(result.exit).toBe(exit)
    expect(result.text).toMatch(text)
  })

  it('throws the errors of the host only', async () => {
    // The host's own error passes through as a rejection, while mistakes in the words come back as
    // a result with exit 2.
    await expect(run('text update --args @gone.json')).rejects.toThrow('No file gone.json.')
  })
})

describe('execute', () => {
  // The JSON goes in as a single word of an array, so its spaces don't split it.
  const execute = (steps: unknown, host?: CommandLineHost) => run(['execute', JSON.stringify(steps)], host)

  it('hands the results of earlier steps on, and shows those of edits briefly', async () => {
    const host = hostWith((tool) =>
      tool === 'list_clips' ? { data: { clips: [{ id: 'b' }] } } : { changedItemIds: ['a'], data: 1 },
    )
    // `$1.data.clips.0.id` becomes 'b' and `$2.changed` the whole list ['a']. The summary `x
    // $1.data` stays as written, because a reference has to fill the entire text.
    const { exit, text } = await execute(
      [
        { command: 'clip list' },
        { command: 'clip split', args: { itemId: '$1.data.clips.0.id', atFrame: 3 } },
        { command: 'clip delete', args: { itemIds: '$2.changed', summary: 'x $1.data' }, sequence: 'Main' },
      ],
      host,
    )
    expect(exit).toBe(0)
    expect(host.call.mock.calls[1]?.[1]).toMatchObject({ operations: [{ itemId: 'b' }] })
    expect(host.call.mock.calls[2]).toMatchObject([
      'edit_timeline',
      { summary: 'x $1.data', operations: [{ itemIds: ['a'] }] },
      'Main',
    ])
    const shown = JSON.parse(text)
    // The first step only reads, so it keeps its data. The second is an edit before the last step
    // and loses `data` and `revision`. The third is an edit too, but as the last step it is shown
    // in full.
    expect(shown[0]).toHaveProperty('data')
    expect(shown[1]).toEqual({
      ok: true,
      command: 'clip split',
      status: 'success',
      summary: 'Done.',
      changed: ['a'],
    })
    expect(shown[2]).toMatchObject({ revision: 4, data: 1 })
  })

  it('stops at the first step that fails', async () => {
    const host = hostWith()
    const { exit, text } = await execute(
      [{ command: 'project save' }, { command: 'clip trim' }, { command: 'undo' }],
      host,
    )
    expect(exit).toBe(2)
    expect(JSON.parse(text)).toMatchObject([
      { ok: true },
      { ok: false, command: 'clip trim', error: /missing/ },
    ])
    // Only the save got through: the second step failed before its call, and the undo after it was
    // never begun.
    expect(host.call).toHaveBeenCalledTimes(1)
  })

  it('prints one step as one object, and other text of the host as a field', async () => {
    // A `result` is text the host has already worded. Its exit code is kept, and as the text is no
    // JSON object it lands in the field `text`.
    const host = hostWith(() => ({ result: { exit: 3, text: 'No project is open.' } }))
    const { exit, text } = await execute({ command: 'project save' }, host)
    expect(exit).toBe(3)
    expect(JSON.parse(text)).toEqual({ ok: false, command: 'project save', text: 'No project is open.' })
    // An empty list is no mistake: nothing runs, and the output is an empty list.
    expect(await execute([])).toEqual({ exit: 0, text: '[]' })
  })

  // In the first row the flags belong in `args`, not in the command's text. `null` is read as a
  // step without a command, and `$1` in the first step would point at itself.
  it.each<[unknown, string]>([
    [
      { command: 'clip trim --frames 3' },
      'No command "clip trim --frames 3". quobrix search <words> finds one.',
    ],
    [{ command: 3 }, 'No command "3". quobrix search <words> finds one.'],
    [null, 'No command "". quobrix search <words> finds one.'],
    [{ command: 'undo', args: [] }, 'args of "undo" must be a JSON object.'],
    [{ command: 'undo', sequence: ' ' }, 'sequence of "undo" must be a sequence’s name or ID.'],
    [{ command: 'undo', args: { entryId: '$1.data' } }, '$1.data: step 1 can only use the steps before it.'],
    ...['data.length', 'data.0.x', 'changed', 'summary.x', 'data.1.constructor'].map(
      (path): [unknown, string] => [
        [{ command: 'clip list' }, { command: 'undo', args: { entryId: `$1.${path}` } }],
        `$1.${path}: step 1's receipt has no ${path}.`,
      ],
    ),
  ])('refuses %j', async (steps, text) => {
    // With this data each path breaks off for a reason of its own: a list takes only digits, so no
    // `length`; 'a' and the summary are texts without members; no ID changed, so `changed` is
    // absent; and `constructor` is inherited, not the object's own.
    const host = hostWith(() => ({ data: ['a', {}] }))
    expect(await execute(steps, host)).toEqual({ exit: 2, text })
  })
})

describe('a hostile batch', () => {
  const settings = (count: number, value: unknown) => ({
    type: 'add_effect',
    itemIds: ['a'],
    effectType: 'blur',
    params: Object.fromEntries(Array.from({ length: count }, (_, index) => [`k ${index}`, value])),
  })
  // Begun at -1, this nests twelve parts in each part down to depth 3: 1 + 12 + 144 + 1,728 +
  // 20,736 = 22,621 parts, each with texts for `x` and `y`.
  const part = (depth: number): object => ({
    x: 'a',
    y: 'a',
    shapeBooleans: depth < 3 ? Array.from({ length: 12 }, () => part(depth + 1)) : [],
  })

  // The pages forbid compiled schemas, which take another road.
  it.each<[string, boolean, () => unknown]>([
    ['150,000 wrong settings', false, () => [settings(150_000, 1)]],
    ['150,000 wrong settings', true, () => [settings(150_000, 1)]],
    ['200,000 operations', false, () => Array(200_000).fill({})],
    ['wrong settings in every operation', false, () => Array(24).fill(settings(2000, {}))],
    ['more mistakes than can be listed', true, () => [{ type: 'style_shape', style: part(-1) }]],
  ])(
    'is refused: %s (compiled schemas off: %s)',
    async (_, jitless, operations) => {
      // This setting is global to zod, so it must be put back even when an expectation fails, or
      // later tests would run with it.
      z.config({ jitless })
      try {
        const host = hostWith()
        // The table holds functions, so the huge inputs are built only when their test runs. The
        // test has 20 seconds, and the refusal must come before any tool call.
        const { exit } = await run(['finish', '--operations', JSON.stringify(operations())], host)
        expect(exit).toBe(2)
        expect(host.call).not.toHaveBeenCalled()
      } finally {
        z.config({ jitless: false })
      }
    },
    20_000,
  )
})

describe('check', () => {
  // Names a picture that no scene here supplies, which is the finding the first test expects.
  const image = '<img src="logo.png">'

  it('judges the page files that a scene names', async () => {
    // The page is named relative to the scene's folder: `page.html` in film/scene.json is read as
    // film/page.html.
    files.set('film/scene.json', JSON.stringify({ id: 'a', files: { html: 'page.html' }, fonts: ['inter'] }))
    files.set('film/page.html', image)
    const { exit, text } = await run('check film/scene.json')
    // Findings end with 1, whereas a scene that cannot be checked at all ends with 2.
    expect(exit).toBe(1)
    expect(JSON.parse(text)).toMatchObject({
      ok: false,
      command: 'check',
      summary: '1 finding: fix them before placing.',
      findings: [{ code: 'missing_local_asset' }],
    })
  })

  it('names the scenes of a sequence, and passes warnings', async () => {
    const scenes = [{ id: 'a', files: { html: 'a.html' } }, { id: 'b' }]
    files.set('sequence.json', JSON.stringify({ kind: 'sequence', scenes }))
    files.set('a.html', '<video id="v">')
    const { exit, text } = await run('check sequence.json')
    // A video without `muted` is only a warning, so it is listed but the check passes. Scene b has
    // no files and therefore no findings.
    expect(exit).toBe(0)
    expect(JSON.parse(text).findings).toMatchObject([{ scene: 'a', code: 'video_missing_muted' }])
    expect(JSON.parse((await run('check sequence.json --scene b')).text).summary).toBe('No findings.')
  })

  it.each([
    ['check', /^quobrix check takes a scene\.json/],
    ['check --help', /^quobrix check takes a scene\.json/],
    ['check gone.json', /^gone\.json cannot be read: No file gone\.json\.$/],
    ['check list.json', /^list\.json holds no scene or sequence\.$/],
    ['check scene.json --scene', /^scene\.json: --scene takes the id/],
    ['check scene.json --scene b', /^scene\.json has no scene b\.$/],
    [
      'check outside.json',
      /^outside\.json cannot be checked\.\n`files\.html`: Use a path inside the project folder/,
    ],
  ])('refuses "%s"', async (line, text) => {
    // Set anew for every row. An empty list is valid JSON but no scene, and `../secret.html`
    // climbs out of the scene's folder.
    files.set('list.json', '[]')
    files.set('scene.json', '{"id":"a"}')
    files.set('outside.json', '{"files":{"html":"../secret.html"}}')
    const result = await run(line)
    // Holds for `check --help` as well: `check` receives its words before the general search for
    // help flags, so its usage text comes with exit 2.
    expect(result.exit).toBe(2)
    expect(result.text).toMatch(text)
  })

  it('takes a scene along that lies where a terminal works, and leaves one of the project to the editor', async () => {
    const size = { width: 64, height: 64, fps: 30, durationFrames: 9 }
    const head = { version: 1, kind: 'html', name: 'A', ...size, controls: [] }
    const pages = { html: 'a.html', css: 'a.css', javascript: 'a.js' }
    files.set('/desk/scene.json', JSON.stringify({ ...head, files: pages }))
    // Each page file contains its own name, so `pages` can serve below as the expected contents
    // too.
    for (const name of Object.values(pages)) files.set(`/desk/${name}`, name)
    const host = { ...hostWith(), takesOutsideFiles: true }
    for (const path of ['/desk/scene.json', 'authoring/scene.json']) {
      const { exit } = await run(`graphic preview --frames 0 --source-file ${path}`, host)
      expect(exit).toBe(0)
    }
    // The scene under /desk travels as `source` with its pages' contents filled in. The one under
    // authoring has no entry in `files` and goes on as a mere path.
    expect(host.call.mock.calls.map(([, args]) => args)).toMatchObject([
      { source: { ...head, ...pages } },
      { sourceFile: 'authoring/scene.json' },
    ])
  })
})
