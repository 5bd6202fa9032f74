/*
 * Checks the headless host from a tool call down to the words that reach the engine. Most tests go
 * through call, which builds a host and unwraps its receipt, while the mocked runEngineLine
 * records the command lines and plays the engine's answers. Tests that load a project or import
 * files work on real folders from makeProject. The settings object is shared by the whole module,
 * so a toolbelt set in one test is removed after it.
 */
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import type { ToolName } from '@quobrix/agent-core/tools/names'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { makeFolder } from '@/headless/lib/workspace-fixture'
import { type EngineOutput, runEngine, runEngineLine, runEngineLineInService } from './engine-line'
import { headlessHost } from './headless-host'
import { runHere } from './run-here'
import { configureHeadless, type HeadlessToolbelt, settings } from './settings'

// Vitest hoists this above the imports, so the modules under test get the mocked functions too.
vi.mock('./engine-line')

const run = vi.mocked(runEngineLine)

beforeEach(() => {
  // The reset also drops one-time answers that an earlier test queued but never used. Of this
  // default answer only out reaches the receipt's data, because resultOf strips ok and command.
  run.mockReset().mockResolvedValue({ ok: true, command: 'x', out: 'a.png' })
})

afterEach(() => {
  // A toolbelt left behind would turn the refusal of links into a fetch.
  delete settings.toolbelt
})

/**
 * Returns the path of project.json. The files have to exist: exporting reads the project, and
 * importing looks beside it for the clip and the font.
 */
function makeProject(metadata: object = { fps: 30 }, timeline?: object): string {
  const files = {
    'project.json': { id: 'film', metadata, timeline },
    'authoring/a.woff2': '',
    'clip.mp4': '',
  }
  return join(makeFolder(files), 'project.json')
}

/**
 * Makes a new host for each call, so its counter starts over and the callId is headless-1 every
 * time.
 */
async function call(tool: ToolName, args: Record<string, unknown>, project?: string, sequence?: string) {
  const outcome = await headlessHost({ project, workspace: 'lib' }).call(tool, args, sequence)
  return 'receipt' in outcome ? outcome.receipt : undefined
}

/**
 * Just a path: the cases that use it never load the project, so no such file is needed.
 */
const film = '/films/project.json'

// Each row has a tool, its arguments and the expected words joined by spaces. A list of plain
// values is joined by commas, as in #fff,#000, while waivers holds objects and goes as JSON.
it.each<[ToolName, object, string]>([
  ['read_project_snapshot', { atFrame: 3, limit: 9 }, `source ${film} --at-frame 3 --limit 9`],
  [
    'verify_video',
    { brief: { durationSeconds: 5, colors: ['#fff', '#000'] }, safeArea: 'tiktok', waivers: [{ code: 'a' }] },
    `verify ${film} --duration 5 --colors #fff,#000 --safe-area tiktok --waivers [{"code":"a"}]`,
  ],
  ['describe_properties', { itemType: 'text' }, 'docs properties --item-type text'],
  [
    'make_music',
    { style: 'calm', durationSeconds: 9, seed: 1 },
    'music make --style calm --duration 9 --seed 1',
  ],
])('runs %s %j as a command of the engine', async (tool, args, words) => {
  // A partial match, which make_music needs: its asInEditor adds an asset field that the other
  // rows don't have.
  expect(await call(tool, { ...args }, film)).toMatchObject({
    runId: 'headless',
    callId: 'headless-1',
    status: 'success',
    summary: 'Done.',
    data: { out: 'a.png' },
  })
  expect(run.mock.calls.map(([line]) => line.join(' '))).toEqual([words])
})

it('runs all other tools as they run in the editor, in the sequence that is named', async () => {
  const answer = { summary: 'Added a title.', changedItemIds: ['t'], receipt: { clips: [] } }
  // The receipt inside the engine's answer becomes the data of the outcome; out is not passed on.
  run.mockResolvedValueOnce({ ok: true, out: film, ...answer })
  expect(await call('edit_timeline', { operations: [] }, film, 'Teaser')).toMatchObject({
    status: 'success',
    summary: 'Added a title.',
    changedItemIds: ['t'],
    data: { clips: [] },
  })
  run.mockResolvedValueOnce({ ok: true, summary: 'As it was.', changed: false })
  expect(await call('edit_tracks', {}, film)).toMatchObject({ status: 'no-op' })
  // Runs without a project because the tool is in NO_PROJECT. The engine then gets the empty
  // project as a JSON string after --project, hence expect.any(String) below.
  await call('list_finishing_options', { category: 'looks' })
  const place = ['--project', film, '--in-place']
  expect(run.mock.calls.map(([line]) => line)).toEqual([
    ['tool', 'edit_timeline', '{"operations":[]}', ...place, '--sequence', 'Teaser'],
    ['tool', 'edit_tracks', '{}', ...place],
    ['tool', 'list_finishing_options', '{"category":"looks"}', '--project', expect.any(String), '--in-place'],
  ])
})

it('exports beside the project, by the clock, and names what it leaves out', async () => {
  // This project has a loudness of its own, so "off" has to reach the engine as --lufs off to
  // override it.
  const project = makeProject({ fps: 30, loudness: 'web' })
  // At 30 frames a second, frame 30 is second 1 and frame 90 is second 3.
  const range = { fromFrame: 30, toFrame: 90 }
  const receipt = await call(
    'export_project',
    { format: 'wav', fileName: 'mix.wav', range, loudness: 'off', captions: 'off', colorSpace: 'rec709' },
    project,
  )
  // The slice skips "render" and the project path, which differs from run to run.
  expect(run.mock.calls[0]![0].slice(2)).toEqual([
    ...['--out', join(project, '..', 'exports', 'mix.wav'), '--audio-only', '--container', 'wav'],
    ...['--in-sec', '1', '--out-sec', '3', '--captions', 'off', '--lufs', 'off'],
  ])
  expect(receipt?.data).toMatchObject({
    warnings: [{ message: expect.stringContaining('colorSpace rec709') }],
  })

  // Without a loudness in the metadata there is nothing to switch off, so the flag is left out.
  await call('export_project', { format: 'mp4', range, loudness: 'off' }, makeProject())
  expect(run.mock.lastCall![0]).not.toContain('--lufs')
  // Windows reserves "aux" as a device name and forbids colons in file names. exportFile throws
  // instead of picking another name, so the call rejects and gives no receipt.
  await expect(call('export_project', { fileName: 'aux.mp4', range }, project)).rejects.toThrow('"aux.mp4"')
  await expect(call('export_project', { fileName: 'a:b.mp4', range }, project)).rejects.toThrow('"a:b.mp4"')
})

it('imports named files one by one and says which were in before one failed', async () => {
  const project = makeProject()
  const folder = join(project, '..')
  const projectFiles = ['clip.mp4', 'authoring/a.woff2']
  expect(await call('import_assets', { projectFiles }, project)).toMatchObject({
    summary: 'Imported 2 files.',
    data: { files: [{ out: 'a.png' }, { out: 'a.png' }] },
  })
  // Only the font gets --project and --in-place; the clip is imported without naming the project.
  expect(run.mock.calls.map(([words]) => words)).toEqual([
    ['import', join(folder, 'clip.mp4')],
    ['import', join(folder, 'authoring/a.woff2'), '--project', project, '--in-place'],
  ])
  const failure: EngineOutput = { ok: false, error: { message: 'No font.', details: { issues: [] } } }
  // The first file goes in and the second fails, so failureOf puts the first under done, next to
  // the engine's own details.
  run.mockResolvedValueOnce({ ok: true, assetId: 'a' }).mockResolvedValueOnce(failure)
  expect(await call('import_assets', { projectFiles }, project)).toMatchObject({
    status: 'error',
    summary: 'No font.',
    data: { done: [{ assetId: 'a' }], issues: [] },
  })
})

// Each row stops at a different point of answerCall or for a different reason. "MAIN" counts as
// Main, so that call gets past the sequence check and is refused because a sequenceFolder brings
// no projectFiles.
it.each<[ToolName, object, string | undefined, string | undefined, string]>([
  ['read_project', {}, undefined, undefined, 'Name the project: '],
  ['export_project', {}, film, 'Teaser', 'does this on Main alone'],
  ['import_assets', { sequenceFolder: 'stills' }, film, 'MAIN', 'This needs the open editor'],
  ['import_assets', { link: { url: 'https://example.com' } }, film, undefined, 'need the Quobrix Mac app'],
  ['undo_edit', {}, film, undefined, 'This needs the open editor'],
])('refuses %s %j', async (tool, args, project, sequence, summary) => {
  const receipt = await call(tool, { ...args }, project, sequence)
  expect(receipt).toMatchObject({ status: 'denied', summary: expect.stringContaining(summary) })
  // A refusal has to come before the engine has run and could have changed anything.
  expect(run).not.toHaveBeenCalled()
})

it('reads the plan of a project file', async () => {
  // An empty plan object is truthy, which is enough to choose the plan over the source. With no
  // timeline the plan is missing and reads as null; a numeric title fails the schema.
  const read = (timeline?: object) => call('read_project', { plan: {} }, makeProject({}, timeline))
  expect(await read()).toMatchObject({ status: 'success', data: { plan: null } })
  expect(await read({ plan: { title: 5 } })).toMatchObject({
    status: 'error',
    summary: expect.stringContaining('could not be read'),
  })
})

it('fetches a link into the library with its source', async () => {
  const project = makeProject()
  const provenance = { sourceUrl: 'https://v.example/1', site: 'v.example', fetchedAt: '', via: 'direct' }
  const perform = vi.fn<HeadlessToolbelt['perform']>()
  configureHeadless({ toolbelt: { perform, command: vi.fn(), encodeFrames: vi.fn() } })
  // The import after a fetch goes through this function, not through runEngineLine, so it needs an
  // answer of its own.
  vi.mocked(runEngineLineInService).mockResolvedValue({ ok: true })
  const link = { url: provenance.sourceUrl, audioOnly: true }
  perform.mockResolvedValueOnce({ op: 'fetch', file: 'a.mp4', provenance })
  expect(await call('import_assets', { link }, project)).toMatchObject({
    status: 'success',
    summary: expect.stringMatching(/^Fetched "a.mp4" from v.example into the library/),
  })
  // The folder is the one that perform was told to fetch into. The import takes the file from
  // there, and the folder must be gone once the call has ended.
  const [request, folder] = perform.mock.calls[0]!
  expect(request).toEqual({ op: 'fetch', ...link })
  const [words] = vi.mocked(runEngineLineInService).mock.calls[0]!
  expect(words.slice(0, 3)).toEqual(['import', join(folder, 'a.mp4'), '--attribution'])
  expect(existsSync(folder)).toBe(false)
  // A refusal by the toolbelt comes back as a result, not as a throw, and turns into the status
  // "invalid".
  perform.mockResolvedValueOnce({ op: 'error', refused: true, message: 'Behind a paywall.' })
  expect(await call('import_assets', { link }, project)).toMatchObject({
    status: 'invalid',
    summary: 'Behind a paywall.',
    data: { refused: true },
  })
})

it('shows the guides of the skill pack', async () => {
  const skillPack = makeFolder({
    'skills/film/SKILL.md': 'How to film',
    'skills/film/references/cuts.md': 'How to cut',
    'skills/film/references/sdk.md': 'How to write a script',
  })
  configureHeadless({ skillPack })
  const { docs } = headlessHost({})
  // SKILL.md is listed under the name of its folder, the references under their file names without
  // the ending.
  expect(await docs!()).toBe('Guides (quobrix docs <topic>):\n  cuts\n  film\n  sdk')
  expect([await docs!('film/cuts.md'), await docs!('film'), await docs!('other')]).toEqual([
    ...['How to cut', 'How to film', undefined],
  ])
  // The topic "apply" has no file of that name here; it answers with the sdk guide.
  expect(await runHere(['engine', 'docs', 'apply'], {})).toEqual({ exit: 0, text: 'How to write a script' })
})

it('tells when the engine died before it had answered', async () => {
  // Empty output can't be parsed as an answer, so runHere has to supply its own JSON error and
  // exit with 7 in place of the engine's 1.
  vi.mocked(runEngine).mockResolvedValueOnce({ text: '', errors: '', exitCode: 1 })
  const { exit, text } = await runHere(['engine', 'validate', 'a.json'], {})
  expect([exit, JSON.parse(text).error.message]).toEqual([
    7,
    expect.stringContaining('run the command again'),
  ])
})
