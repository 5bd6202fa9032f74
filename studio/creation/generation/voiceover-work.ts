import type { Reason } from '@quobrix/desktop-bridge/reason'
import type { Attribution } from '@quobrix/desktop-bridge/toolbelt'
import { reasonOf } from '@/base/text-error'
import { addConversationEntry } from '@/conversation/history/conversation-history'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import type { BackgroundTask } from '../records'
import { BackgroundTaskRegistry } from './background-tasks'
import { isRefusal } from './hosted-requests'
import { requestSpeech } from './voices'

export const VOICEOVER = 'voiceover'

/** Those that a tool call sees to, by operation id. */
const held = new Set<string>()
/** Speech on its way into its project. */
const finished = new Map<string, Blob>()

/** Keeps the background check off this speech until the returned function is called. */
export function holdVoiceover(operationId: string): () => void {
  held.add(operationId)
  return () => held.delete(operationId)
}

/** Notes that the speech has reached Assets. */
export function keepVoiceover(operationId: string): void {
  BackgroundTaskRegistry.update(operationId, { status: 'completed', finishedAt: Date.now(), delivered: true })
}

export function voiceoverFile(operationId: string, audio: Blob): File {
  return new File([audio], `voiceover-${operationId}.wav`, { type: 'audio/wav' })
}

export function voiceoverAttribution(operationId: string, voiceName: string): Attribution {
  return { provider: 'Quobrix voiceover', author: voiceName, sourceId: operationId, license: 'AI-generated' }
}

/** Collects the speech of a call that was cut off: the same operation id is never charged twice. */
export async function checkVoiceover(
  { key, data }: BackgroundTask,
  signal: AbortSignal,
): Promise<'running' | { status: 'completed' | 'failed'; error?: Reason }> {
  if (held.has(key)) return 'running'
  try {
    const speech = JSON.parse(String(data.source))
    finished.set(key, (await requestSpeech({ ...speech, operationId: key, signal })).audio)
    return held.has(key) ? 'running' : { status: 'completed' }
  } catch (error) {
    if (isRefusal(error)) return { status: 'failed', error: reasonOf(error) }
    throw error
  }
}

export async function deliverVoiceover(task: BackgroundTask): Promise<boolean> {
  const { key, data, projectId } = task
  const speech = JSON.parse(String(data.source))
  const audio = finished.get(key) ?? (await requestSpeech({ ...speech, operationId: key })).audio
  if (projectId === null || projectId !== MediaLibraryStore.getState().currentProjectId) return false
  const [media] = await MediaLibraryStore.getState().importMediaFromFile(voiceoverFile(key, audio), {
    attribution: voiceoverAttribution(key, String(data.voice)),
  })
  if (!media) return false
  finished.delete(key)
  const entry = { text: 'The voiceover is in Assets', tool: 'generate_voiceover', assetIds: [media.id] }
  await addConversationEntry(projectId, entry)
  return true
}
