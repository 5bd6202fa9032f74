/*
 * Sets up what tests of hosted features need: an open account with a loaded project, a replacement
 * for fetch, and sample records. The stub answers paths under /api/ from a table and lets other
 * requests through to the earlier fetch. The makers return complete records in which a test
 * overrides only the fields it cares about.
 */
import { vi } from 'vitest'
import { CurrentProjectStore } from '@/document/core/project-store'
import { loadTimeline } from '@/document/load/load-project'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { openAccount, openWorkspace } from '@/storage/session'
import { makeTestFolder } from '@/storage/workspace/private-folder-fixture'
import { createProject } from '@/storage/workspace/project-list'
import type { GenerationModel, GenerationView } from './records'

type Answer = (request: { url: URL; init: RequestInit; body: unknown }) => Response | Promise<Response>

export const json = (body: unknown, status = 200): Response => Response.json(body, { status })

/** A new project of somebody whom the hosted service knows. For tests alone. */
export async function openHostedProject(): Promise<string> {
  openAccount({ userId: 'test', realm: 'hosted', key: 'b'.repeat(64) })
  openWorkspace({ root: await makeTestFolder(), workspaceId: crypto.randomUUID(), name: 'Test' })
  const { project } = await createProject({
    name: 'Harbour',
    description: '',
    width: 640,
    height: 360,
    fps: 30,
  })
  if (!project) throw new Error('The project was not made.')
  CurrentProjectStore.setState({ currentProject: project })
  // The library has to know its project before the load below, since loadMediaItems is given no
  // id.
  MediaLibraryStore.getState().setCurrentProject(project.id)
  await Promise.all([loadTimeline(project.id), MediaLibraryStore.getState().loadMediaItems()])
  return project.id
}

/** Answers for the hosted service, by method and path. For tests alone. */
export function stubHostedService(answers: Record<string, Answer>): { requests: string[] } {
  const requests: string[] = []
  // Taken before the stub replaces it; calling the global from inside the stub would recurse
  // without end.
  const plainFetch = globalThis.fetch
  vi.stubGlobal('fetch', async (input: RequestInfo | URL, init: RequestInit = {}) => {
    const url = new URL(input instanceof Request ? input.url : String(input), location.href)
    if (!url.pathname.startsWith('/api/')) return plainFetch(input, init)
    // The query is left out, so `/api/stock/photos?page=2` is answered under `GET
    // /api/stock/photos`.
    const name = `${init.method ?? 'GET'} ${url.pathname}`
    // Noted before the answer is looked up, so requests that end in the 404 are listed as well.
    requests.push(name)
    const answer = answers[name]
    if (!answer) return json({ error: `No answer for ${name}` }, 404)
    const { body } = init
    // Text bodies are parsed as JSON for the answer; others, such as FormData, arrive unchanged.
    return answer({ url, init, body: typeof body === 'string' ? JSON.parse(body) : body })
  })
  return { requests }
}

/**
 * Overrides are shallow: a given `pricing` or `prompt` replaces the sample's whole object.
 */
export function makeModel(fields: Partial<GenerationModel> = {}): GenerationModel {
  return {
    id: 'image.harbour',
    modality: 'image',
    name: 'Harbour',
    vendor: 'Quay Labs',
    tier: 'standard',
    description: 'Quick pictures with readable words.',
    output: { kind: 'image' },
    prompt: { maxLength: 2000 },
    params: [],
    inputs: [],
    pricing: { unit: 'item', rate: 4 },
    ...fields,
  }
}

export function makeView(fields: Partial<GenerationView> = {}): GenerationView {
  return {
    id: 'generation-one',
    modelId: 'image.harbour',
    modality: 'image',
    status: 'queued',
    createdAt: new Date().toISOString(),
    outputs: [],
    ...fields,
  }
}
