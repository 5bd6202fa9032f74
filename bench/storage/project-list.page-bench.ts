/*
 * Times how long it takes to list 1000 stored projects: until the index can be shown, with the
 * comparison against the folders, and with the index removed first. All projects are written once,
 * at the top level, and the three benches share that folder.
 */
import { bench } from 'vitest'
import { PROJECT_INDEX_PATH } from '@/storage/workspace/paths'
import { makeTestFolder, openTestWorkspace } from '@/storage/workspace/private-folder-fixture'
import { listProjectSummaries } from '@/storage/workspace/project-index'
import { removeEntry } from '@/storage/workspace/workspace-files'

const PROJECTS = 1000

const root = await makeTestFolder()
const projects = await root.getDirectoryHandle('projects', { create: true })
await Promise.all(
  Array.from({ length: PROJECTS }, async (_, index) => {
    const id = crypto.randomUUID()
    const folder = await projects.getDirectoryHandle(id, { create: true })
    const stream = await (await folder.getFileHandle('project.json', { create: true })).createWritable()
    await stream.write(JSON.stringify(makeProject(id, index)))
    // What was written reaches the file only when the stream is closed.
    await stream.close()
  }),
)
await openTestWorkspace(root)
// Leaves an index behind, which the first two benches count on.
await listProjectSummaries(root)

/** What the person waits for. Aim: under 50 ms. */
bench(`show ${PROJECTS} projects from the index`, async () => {
  // stopHere ends the listing by throwing, and the catch turns that into a normal end of the
  // round.
  await listProjectSummaries(root, stopHere).catch(() => {})
})

bench(`compare the index with ${PROJECTS} folders`, async () => {
  await listProjectSummaries(root)
})

bench(
  `read ${PROJECTS} projects to make the index anew`,
  async () => {
    // Each round has to start without an index, so the removal is timed along with the rest.
    await removeEntry(root, PROJECT_INDEX_PATH)
    await listProjectSummaries(root)
  },
  { iterations: 3, time: 0, warmupIterations: 0, warmupTime: 0 },
)

/** The list is on the screen; what follows runs behind it and would disturb the next round. */
function stopHere(): never {
  throw new Error('shown')
}

function makeProject(id: string, index: number): object {
  // With 200 items in each, reading a project means parsing a timeline and not just a few fields.
  const items = Array.from({ length: 200 }, (_, number) => ({
    id: `${id}-${number}`,
    type: 'video',
    from: number,
  }))
  return {
    id,
    name: `Project ${index}`,
    description: 'A film about something that happened.',
    createdAt: index,
    updatedAt: index,
    duration: 0,
    schemaVersion: 63,
    metadata: { width: 1920, height: 1080, fps: 30 },
    timeline: { tracks: [], items },
  }
}
