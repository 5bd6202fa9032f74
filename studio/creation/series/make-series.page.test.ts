/*
 * Tests the making of a series, its change of style, its episodes and its rules against a test
 * workspace instead of mocked files. Each test starts with no series and one open video, "film",
 * that holds a single red title. The tests call the functions as the app would and then read the
 * result back from the series list or from the files. Later steps within a test build on the
 * series that earlier ones have made.
 */
import type { ToolCall } from '@quobrix/agent-core/tools/catalogue'
import { beforeEach, expect, test, vi } from 'vitest'
import { CurrentProjectStore } from '@/document/core/project-store'
import { fillTimeline } from '@/document/core/timeline-fixture'
import type { HandlerContext, ToolPlan } from '@/executor/records'
import { makeLayer } from '@/executor/review-fixture'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { currentWorkspaceRoot } from '@/storage/session'
import { openTestWorkspace } from '@/storage/workspace/private-folder-fixture'
import { createProject } from '@/storage/workspace/project-list'
import { listWorkspaceEntries, readWorkspaceFile } from '@/storage/workspace/workspace-files'
import { organizeAssets } from '../organize-assets'
import { checkNewSeriesName, makeSeriesFromVideo, updateSeriesStyle } from './make-series'
import { createSeriesEpisode } from './series-episode'
import { listSeries } from './series-files'
import { SeriesStore } from './series-store'

const { signal } = new AbortController()
const TITLE = makeLayer('title', 'text', { text: 'Hum', color: '#ff0000' })
const ADA = { id: 'ada', name: 'Ada' }

// The workspace has to be open before the video, because creating a project writes into it. The
// series store is emptied by hand, as its state would otherwise outlive a test.
beforeEach(async () => {
  for (const level of ['info', 'warn', 'error', 'log'] as const) {
    vi.spyOn(console, level).mockImplementation(() => {})
  }
  await openTestWorkspace()
  SeriesStore.setState({ series: [] })
  // The blank name matters: the first test expects the title "Episode 1", not the name of the
  // project, for its first episode.
  await openVideo('film', ' ')
})

/**
 * Creates the project and points both stores at it, then fills the timeline, so the code under
 * test finds an open video with loaded media.
 */
async function openVideo(id: string, name: string) {
  const { project } = await createProject({ name, description: '', width: 160, height: 90, fps: 30 }, id)
  CurrentProjectStore.setState({ currentProject: project! })
  MediaLibraryStore.setState({ currentProjectId: id, isLoading: false })
  fillTimeline({ items: [TITLE] })
}

/**
 * Files beside the folders are skipped, so what remains can be compared with the style folder that
 * the record names.
 */
const foldersOf = async (seriesId: string) =>
  (await listWorkspaceEntries(currentWorkspaceRoot(), ['series', seriesId]))
    .filter(({ kind }) => kind === 'directory')
    .map(({ name }) => name)

test('a video becomes a series once, with pictures of itself', async () => {
  fillTimeline({ items: [] })
  // An empty timeline is refused before the name is looked at.
  expect((await checkNewSeriesName('Hum'))?.message).toMatch('This video is empty.')
  fillTimeline({ items: [TITLE] })
  const { record } = await makeSeriesFromVideo({ name: ' Hum ', rules: 'Be brief' }, { signal })
  expect(await listSeries()).toEqual([record])
  expect(record).toMatchObject({ name: 'Hum', look: { colors: ['#ff0000'] }, rules: [{ text: 'Be brief' }] })
  expect(record.episodes).toMatchObject([{ projectId: 'film', number: 1, title: 'Episode 1' }])
  const still = ['series', record.id, record.style.folder, 'stills', '1.jpg']
  // The size shows that a picture with real content was written, not just an empty file.
  expect((await readWorkspaceFile(currentWorkspaceRoot(), still))!.size).toBeGreaterThan(500)

  // The name is free, yet the open video is refused because it belongs to a series by now.
  expect((await checkNewSeriesName('Other'))?.message).toMatch('already an episode of "Hum"')
  await openVideo('second', 'Second')
  // Needs the second video, since "film" would be refused for its own series first. Case and outer
  // spaces don't make a name new.
  expect((await checkNewSeriesName(' hum'))?.message).toMatch('already has a series named "hum"')
})

test('a new style replaces the old one, but not what was chosen for the series', async () => {
  const made = await makeSeriesFromVideo({ name: 'Hum', sound: { voice: ADA } }, { signal })
  // Only the color changes. The voice isn't in the video, so it can survive the update only by
  // coming from the record.
  fillTimeline({ items: [{ ...TITLE, color: '#00ff00' } as typeof TITLE] })
  const { record } = await updateSeriesStyle(made.record.id, { signal })
  expect(record).toMatchObject({ look: { colors: ['#00ff00'] }, sound: { voice: ADA }, episodes: [{}] })
  // Exactly one folder proves that the new style was written and the old one removed.
  expect(await foldersOf(record.id)).toEqual([record.style.folder])
  await expect(updateSeriesStyle(crypto.randomUUID(), { signal })).rejects.toThrow('no longer')
})

test('an episode gets the style and the brief; one that cannot be made leaves the series', async () => {
  const { record } = await makeSeriesFromVideo({ name: 'Hum' }, { signal })
  await createSeriesEpisode(record, 'next', 'Power lines', createProject)
  const brief = ['projects', 'next', 'authoring', 'series', 'series.md']
  const text = await (await readWorkspaceFile(currentWorkspaceRoot(), brief))!.text()
  expect(text).toMatch(/^# Hum: episode 2\n/)
  // Takes the place of createProject and reports a failure as a result instead of throwing. The
  // error must still reach the caller, and no third episode may stay in the record.
  const refuse = async () => ({ success: false, error: { message: 'The disk is full.' } })
  await expect(createSeriesEpisode(record, 'third', '', refuse)).rejects.toThrow('The disk is full.')
  expect((await listSeries())[0]!.episodes.map(({ projectId }) => projectId)).toEqual(['film', 'next'])
})

test('the agent keeps a rule only once the person agrees', async () => {
  const context = { signal, assertCurrent() {} } as HandlerContext
  const ask = (...rules: string[]) => {
    const operations = rules.map((rule) => ({ type: 'remember_series', rule }))
    const call = {
      args: { operations },
      scope: { projectId: 'film' },
    } as unknown as ToolCall<'organize_assets'>
    return organizeAssets(call, context) as Promise<ToolPlan>
  }
  await expect(ask('Be brief')).rejects.toThrow('not an episode of a series')
  await makeSeriesFromVideo({ name: 'Hum' }, { signal })
  // Two rules in one call are refused, so each agreement covers a single rule.
  await expect(ask('Be brief', 'Be kind')).rejects.toThrow('in a call of its own')
  const plan = await ask(' Be  brief ')
  expect(plan).toMatchObject({ summary: 'Remember for "Hum": Be brief', requiresExplicitApproval: true })
  // Planning alone must not write anything; the rule appears in the record only after validate has
  // run.
  expect((await listSeries())[0]!.rules).toEqual([])
  await plan.validate!()
  expect((await listSeries())[0]!.rules).toMatchObject([{ text: 'Be brief', episode: 1 }])
  await expect(ask('be brief')).rejects.toThrow('"Hum" already has this rule.')
})
