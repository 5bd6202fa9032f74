/*
 * Runs the same export twice with a worker that fails each time and reports a shader verdict along
 * with its error. The export then turns to the renderer of the page, which looks the shader up in
 * the quarantine and fails too, so each run ends with the page's error. What the page found and
 * what each worker was sent show whether the verdict arrived in time.
 */
import { expect, it } from 'vitest'
import type { QuarantineEntry } from '@/gpu/records'
import { shaderQuarantine } from '@/gpu/shaders/shader-quarantine'
import type { ExportComposition, RenderSettings } from '../records'
import { bindHeadlessStorage } from '../workers/headless-storage'
import type { ExportReply, ExportRequest } from './export-worker'
import { exportPorts } from './ports'
import { renderExport } from './render-export'

const verdict: QuarantineEntry = {
  hash: 'a'.repeat(64),
  adapter: 'card',
  reason: 'lost',
  name: 'Mist',
  at: 1,
}

/** What each worker was told of earlier ones. */
const told: QuarantineEntry[][] = []

/** Fails every render over a shader that took its GPU down. */
class FailingWorker extends EventTarget {
  /**
   * Storage is answered through the port that came with the message, a render through a message
   * event on the worker itself.
   */
  postMessage(
    request: ExportRequest | { type: 'initialize-storage'; scopeId: string },
    [port]: MessagePort[],
  ) {
    if (request.type === 'initialize-storage') {
      port!.postMessage({ success: true, scopeId: request.scopeId })
      return
    }
    // Noted before the failure is sent, so the list holds what the worker knew at its start.
    if (request.type === 'render') told.push(request.shaderVerdicts)
    // Both ids go back as they came, so that the reply belongs to the request.
    const { requestId, scopeId } = request
    const error = { message: 'The graphics device was lost' }
    const data: ExportReply = { type: 'error', requestId, scopeId, error, shaderVerdicts: [verdict] }
    this.dispatchEvent(new MessageEvent('message', { data }))
  }
  terminate() {}
}

it('knows what stopped the worker before the page or another worker tries the same film', async () => {
  // A new worker for each attempt, which has no memory of the one before.
  exportPorts.createWorker = () => new FailingWorker() as Worker
  let known: QuarantineEntry | undefined
  exportPorts.createCompositionRenderer = async () => {
    // Read while the renderer is being made: a verdict stored only after the fallback had begun
    // would leave this undefined.
    known = shaderQuarantine.quarantined(verdict.hash, verdict.adapter)
    throw new Error('Mist is stopped on this GPU')
  }
  const composition = { tracks: [], fps: 30, durationInFrames: 5, width: 32, height: 18 }
  const job: Parameters<typeof renderExport>[0] = {
    clientSettings: {
      mode: 'video',
      codec: 'vp8',
      container: 'webm',
      quality: 'low',
      fps: 30,
      videoBitrate: 100_000,
      resolution: { width: 32, height: 18 },
      subtitleMode: 'off',
      colorSpace: 'srgb',
    } as RenderSettings,
    exportMode: 'video',
    composition: {
      ...composition,
      compositionById: new Map(),
      keyframes: [],
    } as unknown as ExportComposition,
    signal: new AbortController().signal,
    scope: bindHeadlessStorage('shader-verdicts-test'),
  }
  await expect(renderExport(job)).rejects.toThrow('Mist is stopped on this GPU')
  expect(known).toEqual(verdict)
  await expect(renderExport(job)).rejects.toThrow('Mist is stopped on this GPU')
  // The first worker was told of nothing, the second of the verdict that the first had reported.
  expect(told).toEqual([[], [verdict]])
})
