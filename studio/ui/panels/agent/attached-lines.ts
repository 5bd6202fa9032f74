import type { MediaKind } from '@/storage/library/media-types'

/** An asset that a message brings along. */
export interface Attachment {
  mediaId: string
  fileName: string
  kind: Extract<MediaKind, 'image' | 'video' | 'audio'>
}

const LINE = /^Attached (image|video|audio): (.+) \[asset (\S+)\]$/

/** The agent reads of the attachments in lines below the text, and so does whoever opens the conversation again. */
export function writeAttached(text: string, attachments: readonly Attachment[]): string {
  const lines = attachments.map(
    ({ mediaId, fileName, kind }) =>
      `Attached ${kind}: ${fileName.replace(/\s+/g, ' ').trim()} [asset ${mediaId}]`,
  )
  return [text.trim(), lines.join('\n')].filter(Boolean).join('\n\n')
}

export function readAttached(message: string): { text: string; attachments: Attachment[] } {
  const at = message.lastIndexOf('\n\n')
  const lines = message.slice(at < 0 ? 0 : at + 2).split('\n')
  const attachments = lines.flatMap((line): Attachment[] => {
    const [, kind, fileName = '', mediaId] = LINE.exec(line) ?? []
    return mediaId ? [{ kind: kind as Attachment['kind'], fileName, mediaId }] : []
  })
  if (attachments.length < lines.length) return { text: message, attachments: [] }
  return { text: message.slice(0, Math.max(0, at)), attachments }
}
