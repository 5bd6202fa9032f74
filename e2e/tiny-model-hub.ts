/*
 * Answers a browser's requests for model files with contents of a few bytes and makes the built
 * studio expect exactly those. The contents are gathered by download address first; each published
 * digest is then mapped to the size and digest of its replacement, and built scripts that list
 * such digests are served with rewritten text. Requests to the hub are answered from the same map
 * of contents, so both sides agree. The returned `faults` is read at each request, so a test may
 * change it while the page runs.
 */
import { createHash } from 'node:crypto'
import { readdir, readFile } from 'node:fs/promises'
import { fileURLToPath } from 'node:url'
import type { BrowserContext } from 'playwright-core'
import { vi } from 'vitest'
import { MODEL_HUB_ORIGIN, modelFileAddress, PUBLISHED_MODELS } from '@/local-ai/models/catalogue'
import { storeTinySearchModels } from '@/local-ai/models/tiny-search-models-fixture'
import { tinyVoiceModel } from '@/local-ai/voice-clone/tiny-voice-model-fixture'

const PARTS = fileURLToPath(new URL('../studio/dist/assets/', import.meta.url))
/**
 * Matches a listed file as it stands in the built script, with the digest in backticks; the
 * captured digest is what finds the replacement.
 */
const LISTED_FILE = /\{bytes:[^,]+,sha256:`(\w{64})`\}/g
const OPEN_TO_ALL = { 'access-control-allow-origin': '*' }

/** What the hub does with the files whose address ends so, instead of sending them. */
export type HubFaults = Map<string, 'damages' | 'never answers'>

/** Models of a few bytes, under the names of the published ones. The studio expects their sizes and digests from its next load on. */
export async function serveTinyModels(
  context: BrowserContext,
): Promise<{ faults: HubFaults; asked: string[] }> {
  const listed = structuredClone(PUBLISHED_MODELS)
  const files = await tinyFiles()
  const entries = new Map<string, string>()
  for (const model of Object.values(listed)) {
    for (const [path, { sha256 }] of Object.entries(model.files)) {
      // A file without tiny contents still gets six bytes, so its entry reads `bytes:6` and its
      // download succeeds.
      const content = files.get(modelFileAddress(model, path)) ?? Buffer.from('unused')
      files.set(modelFileAddress(model, path), content)
      const digest = createHash('sha256').update(content).digest('hex')
      if (sha256) entries.set(sha256, `{bytes:${content.length},sha256:\`${digest}\`}`)
    }
  }
  for (const name of await readdir(PARTS)) {
    const code = name.endsWith('.js') ? await readFile(PARTS + name, 'utf8') : ''
    // An unknown digest gives back the entry unchanged, so a script without listed models stays
    // equal to `code` and gets no route.
    const body = code.replace(LISTED_FILE, (entry, digest: string) => entries.get(digest) ?? entry)
    if (body === code) continue
    const headers = { 'cross-origin-embedder-policy': 'credentialless' }
    await context.route(`**/assets/${name}`, (route) =>
      route.fulfill({ body, contentType: 'text/javascript', headers }),
    )
  }

  const faults: HubFaults = new Map()
  const asked: string[] = []
  await context.route(`${MODEL_HUB_ORIGIN}/**`, async (route) => {
    // Contents are looked up without the query of the request.
    const [address] = route.request().url().split('?') as [string]
    const name = address.slice(address.lastIndexOf('/') + 1)
    const repository = Object.values(listed).find((model) =>
      address.includes(`/api/models/${model.repository}/`),
    )
    // A listing names the model's files and isn't counted in `asked`, which holds downloads only.
    if (repository) {
      const json = Object.keys(repository.files).map((path) => ({ path, type: 'file' }))
      await route.fulfill({ json, headers: OPEN_TO_ALL })
      return
    }
    asked.push(name)
    const content = files.get(address)
    const fault = faults.get(name)
    // The route is left unanswered, so the request stays pending.
    if (fault === 'never answers') return
    // Zeros of the same length keep the size right, so only the digest can tell the damage. The
    // faulty name must belong to a file with contents.
    const body = fault ? Buffer.alloc(content!.length) : content
    await route.fulfill(body ? { body, headers: OPEN_TO_ALL } : { status: 404, headers: OPEN_TO_ALL })
  })
  return { faults, asked }
}

async function tinyFiles(): Promise<Map<string, Buffer>> {
  const files = new Map<string, Buffer>()
  const put = async (address: string, response: Response) => {
    files.set(address, Buffer.from(await response.arrayBuffer()))
  }
  // The search fixtures are written to a cache; this one copies each response into `files` under
  // its address. It has to be in place before they are stored.
  vi.stubGlobal('caches', { open: async () => ({ put }) })
  await storeTinySearchModels()
  vi.unstubAllGlobals()
  const voice = Object.entries(tinyVoiceModel())
  for (const id of ['voice-clone', 'voice-clone-codec'] as const) {
    for (const path of Object.keys(PUBLISHED_MODELS[id].files)) {
      // The slash before the path keeps a longer file name with the same ending from matching.
      const content = voice.find(([name]) => name.endsWith(`/${path}`))?.[1]
      if (content) files.set(modelFileAddress(PUBLISHED_MODELS[id], path), Buffer.from(content as string))
    }
  }
  return files
}
