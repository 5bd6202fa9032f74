/*
 * Keeps the media for the message being written in one store shared by the whole module, marked
 * with the project it belongs to. attachFiles imports files into the library one by one and passes
 * each result to attachAsset, which can also be called directly for an asset that is already
 * there. No path lets the list grow beyond MAX_ATTACHMENTS. openAttachments has to run when the
 * project changes, because nothing else here sets projectId.
 */
import { createLogger } from '@/base/logger'
import { createStore } from '@/base/store'
import { translate } from '@/base/translate'
import { fileTypeOf } from '@/storage/library/import-file'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { kindOfMimeType } from '@/storage/library/media-types'
import type { MediaMetadata } from '@/storage/records'
import type { Attachment } from './attached-lines'

interface AttachmentState {
  /** Whose next message they belong to. */
  projectId: string | null
  /** Of the message that is being written, in the order in which they came. */
  attachments: readonly Attachment[]
  importing: boolean
}

const MAX_ATTACHMENTS = 8
const NOTHING_ATTACHED: AttachmentState = { projectId: null, attachments: [], importing: false }

const log = createLogger('AgentAttachments')

export const AttachmentStore = createStore<AttachmentState>(() => NOTHING_ATTACHED)

/** What another project’s message was to bring along is dropped. */
export function openAttachments(projectId: string): void {
  // Opening the same project again keeps its list; only a different id resets it.
  if (AttachmentStore.getState().projectId !== projectId) {
    AttachmentStore.setState({ ...NOTHING_ATTACHED, projectId })
  }
}

/** Takes the files into Assets first. The answer is what the person should know of it. */
export async function attachFiles(files: readonly File[]): Promise<string | null> {
  const media = files.filter((file) => isAttachable(fileTypeOf(file).kind))
  // An empty selection is no mistake and gives null, while a selection with nothing attachable
  // gives a message.
  if (media.length === 0) return files.length > 0 ? translate('agentPanel.attachErrors.nothing') : null
  // With 6 attached, room is 2: of five media files the first two are imported and the answer is
  // tooMany. The rest never reach the library.
  const room = MAX_ATTACHMENTS - AttachmentStore.getState().attachments.length
  const tooMany = translate('agentPanel.attachErrors.tooMany')
  if (room <= 0) return tooMany

  let failures = 0
  AttachmentStore.setState({ importing: true })
  // Awaiting each file in turn keeps the attachments in the order of the selection.
  for (const file of media.slice(0, room)) {
    if (!(await importAttachment(file))) failures++
  }
  AttachmentStore.setState({ importing: false })
  // One answer is given, the gravest first: failed imports, then files beyond the limit, then
  // files that were no media.
  if (failures > 0) return translate('agentPanel.attachErrors.failed', { count: failures })
  if (media.length > room) return tooMany
  return media.length < files.length ? translate('agentPanel.attachErrors.mediaOnly') : null
}

/** False for an asset that no message can carry, and once the message is full. */
export function attachAsset(media: MediaMetadata | undefined): boolean {
  const kind = media && kindOfMimeType(media.mimeType)
  if (!media || !isAttachable(kind)) return false
  const { attachments } = AttachmentStore.getState()
  // Checked before the limit, so an asset that is already attached counts as a success even when
  // the message is full.
  if (attachments.some(({ mediaId }) => mediaId === media.id)) return true
  if (attachments.length >= MAX_ATTACHMENTS) return false
  const attachment = { mediaId: media.id, fileName: media.fileName, kind }
  AttachmentStore.setState({ attachments: [...attachments, attachment] })
  return true
}

/** Those of a message that is written again. */
export function bringBackAttachments(earlier: readonly Attachment[]): void {
  const { attachments } = AttachmentStore.getState()
  // The earlier ones come first and current ones with the same id are dropped. Five earlier and
  // four other current ones make nine, of which the last is cut off.
  const added = attachments.filter(({ mediaId }) => !earlier.some((one) => one.mediaId === mediaId))
  AttachmentStore.setState({ attachments: [...earlier, ...added].slice(0, MAX_ATTACHMENTS) })
}

export function removeAttachment(mediaId: string): void {
  AttachmentStore.setState(({ attachments }) => ({
    attachments: attachments.filter((attachment) => attachment.mediaId !== mediaId),
  }))
}

export function clearAttachments(): void {
  AttachmentStore.setState({ attachments: [] })
}

async function importAttachment(file: File): Promise<boolean> {
  try {
    // Takes the first imported item. If there is none, attachAsset gets undefined and answers
    // false, which attachFiles counts as a failure, just like a thrown error.
    const [media] = await MediaLibraryStore.getState().importMediaFromFile(file)
    return attachAsset(media)
  } catch (error) {
    log.warn('A file could not be attached', error)
    return false
  }
}

function isAttachable(kind: string | null | undefined): kind is Attachment['kind'] {
  return kind === 'image' || kind === 'video' || kind === 'audio'
}
