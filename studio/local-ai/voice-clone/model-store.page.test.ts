/*
 * Runs the model store against the browser's own file storage, with fetch replaced by a small
 * imitation of the hub. The imitation lists every required file one folder deep and answers each
 * download with its own path, so a test can tell which file was stored. Tests override single
 * answers through `answers` and read the fetched paths from `requests`. Both are reset before each
 * test, along with the stored folder, since that would otherwise outlast the test.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { PUBLISHED_MODELS } from '../models/catalogue'
import {
  createManagedModelPath,
  ensureExternalBrowserOnnxModels,
  getStoredDirectoryHandle,
  MODEL_REPOS,
  normalizeRelativePath,
  parseManagedModelKey,
  readTextFromManagedPath,
} from './model-store'

/**
 * The exclamation mark is one that encodeURIComponent leaves alone, so the expected path shows the
 * additional escaping.
 */
const KEY = 'a test!'
const PATH = 'managed://a%20test%21'
const ALL_FILES = MODEL_REPOS.flatMap(({ requiredFiles }) => requiredFiles)
const [speech, codec] = MODEL_REPOS as [(typeof MODEL_REPOS)[0], (typeof MODEL_REPOS)[0]]
const LAST_FILE = codec.requiredFiles.at(-1)!

let requests: string[]
const pathOf = ({ id, repoId }: (typeof MODEL_REPOS)[0], name: string) =>
  `${repoId}/resolve/${PUBLISHED_MODELS[id].revision}/deep%20in/${name}`

/** What the hub answers for an address that ends so, instead of the file. */
let answers: Record<string, () => Response>

for (const { id } of MODEL_REPOS) PUBLISHED_MODELS[id].files = {}

beforeEach(async () => {
  requests = []
  answers = {}
  vi.stubGlobal('fetch', async (address: string) => {
    // Drops the origin and the query, so that an ending such as a file name still matches when
    // ?download=1 follows it.
    const path = address.replace(/^https:\/\/[^/]+\//, '').replace(/\?.*/, '')
    requests.push(path)
    const answer = Object.entries(answers).find(([end]) => path.endsWith(end))
    if (answer) return answer[1]()
    const repo = MODEL_REPOS.find(({ repoId }) => path.includes(repoId))!
    if (!path.includes('/tree/')) return new Response(`from ${path}`)
    const rows = repo.requiredFiles.map((name) => ({ path: `deep in/${name}`, type: 'file' }))
    // The folder row has a shorter path than the real tokenizer.model, so it would win if the
    // store did not skip folders, whatever the case of their type.
    return Response.json([{ path: 'tokenizer.model', type: 'Directory' }, ...rows])
  })
  const root = await navigator.storage.getDirectory()
  await root.removeEntry('zedo-doduru-browser-model-store', { recursive: true }).catch(() => {})
})
afterEach(() => vi.unstubAllGlobals())

it('fetches the models once', async () => {
  expect(await getStoredDirectoryHandle(KEY)).toBeNull()
  await expect(readTextFromManagedPath(PATH, 'a')).rejects.toThrow('is not initialized yet')

  const stages: string[] = []
  const request = { key: KEY, onProgress: ({ message }: { message: string }) => stages.push(message) }
  const stored = { key: KEY, label: `browser-managed:${KEY}`, managedPath: PATH }
  expect(await ensureExternalBrowserOnnxModels(request)).toEqual({ ...stored, downloaded: true })
  // Sixteen files and one listing for each of the two repositories make 18.
  expect(requests).toHaveLength(ALL_FILES.length + 2)
  expect(stages[0]).toBe(`Scanning ${speech.repoId}...`)
  // The count starts again with each repository, hence 6 of 6 and not 16 of 16.
  expect(stages.at(-1)).toBe(`Downloading ${LAST_FILE} (6/6)...`)
  // Mixed slashes, a doubled one and a step back all have to reduce to the folder and the file
  // name.
  const file = `\\${speech.localDirName}/x/..//tokenizer.model`
  expect(await readTextFromManagedPath(PATH, file)).toBe(`from ${pathOf(speech, 'tokenizer.model')}`)

  requests = []
  expect(await ensureExternalBrowserOnnxModels(request)).toEqual({ ...stored, downloaded: false })
  expect(requests).toEqual([])
  expect((await ensureExternalBrowserOnnxModels({ key: KEY, forceDownload: true })).downloaded).toBe(true)
})

it('goes on where the last download was cut off', async () => {
  answers[LAST_FILE] = () => new Response('gone', { status: 503 })
  const failure = `Failed to download ${LAST_FILE} from ${codec.repoId} (status=503).`
  await expect(ensureExternalBrowserOnnxModels({ key: KEY })).rejects.toThrow(failure)

  // The status is fine here and the body breaks, so the failure comes after the file was created.
  answers[LAST_FILE] = () =>
    new Response(new ReadableStream({ start: (controller) => controller.error(new Error('offline')) }))
  await expect(ensureExternalBrowserOnnxModels({ key: KEY })).rejects.toThrow('offline')
  const root = await getStoredDirectoryHandle(KEY)
  const folder = await root!.getDirectoryHandle(codec.localDirName)
  // The file was new, so the failed download has to take it away again.
  await expect(folder.getFileHandle(LAST_FILE)).rejects.toThrow()

  // As a page leaves it that ended in the middle.
  await folder.getFileHandle(LAST_FILE, { create: true })
  answers = {}
  requests = []
  expect((await ensureExternalBrowserOnnxModels({ key: KEY })).downloaded).toBe(true)
  // The fifteen files stored by the first attempt are not fetched again; the empty one counts as
  // missing.
  expect(requests.filter((path) => !path.includes('/tree/'))).toEqual([pathOf(codec, LAST_FILE)])
})

it.each([
  [() => new Response('', { status: 404 }), /^Failed to fetch .* repo tree for .* \(status=404\)\.$/],
  [() => Response.json({}), /^Unexpected .* repo tree response for/],
  [() => Response.json([]), /^Required file browser_poc_manifest\.json was not found in/],
])('tells what is wrong with a repository: %#', async (answer, message) => {
  answers[`/tree/${PUBLISHED_MODELS['voice-clone'].revision}`] = answer
  await expect(ensureExternalBrowserOnnxModels({ key: KEY })).rejects.toThrow(message)
  // The first listing already fails, so neither a file nor the second repository is asked for.
  expect(requests).toHaveLength(1)
})

it('names a store by its key', () => {
  expect(parseManagedModelKey(` ${PATH.replace('managed', 'MANAGED')} `)).toBe(KEY)
  expect(parseManagedModelKey('/models')).toBeNull()
  expect(createManagedModelPath('  ')).toBe('managed://browser-onnx-external')
  // A step back at the top has nothing to remove: /../x/./y/../z keeps x, drops y and ends as x/z.
  expect(['a\\b//c', '/../x/./y/../z', '../../a', './'].map(normalizeRelativePath)).toEqual([
    ...['a/b/c', 'x/z', 'a', ''],
  ])
})
