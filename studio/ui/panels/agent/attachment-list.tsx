/*
 * Shows what AttachmentStore holds for the next message as a row of chips, led by a busy chip
 * while files are imported. A chip takes its name and kind from the attachment but looks up the
 * media record by id for its picture, so it follows the library. Removing a chip changes the
 * attachment store and leaves the asset in the library.
 */
import { LoaderCircle } from 'lucide'
import { useStore } from '@/base/use-store'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import type { MediaMetadata } from '@/storage/records'
import { Button } from '@/ui/kit/button'
import { createIcon } from '@/ui/kit/icon'
import { CloseIcon } from '@/ui/kit/icons'
import { useTranslate } from '@/ui/kit/use-translate'
import { mediaIconOf } from '@/ui/panels/media/media-kinds'
import { useThumbnail } from '@/ui/panels/media/use-thumbnail'
import type { Attachment } from './attached-lines'
import { AttachmentStore, removeAttachment } from './attachments'
import './chips.css'

const ImportingIcon = createIcon(LoaderCircle, 'ImportingIcon')

/** The media that the next message brings along. */
export function AttachmentList() {
  const translate = useTranslate()
  const { attachments, importing } = useStore(AttachmentStore, (state) => state)
  // The list also appears with no attachments yet while an import runs; otherwise the first import
  // would show no progress.
  if (attachments.length === 0 && !importing) return null
  return (
    <ul
      className="quobrix-agent-chips"
      aria-label={translate('agentPanel.attachments')}
      aria-busy={importing || undefined}
    >
      {importing && (
        <li>
          <ImportingIcon size={12} className="quobrix-spinning" />
          {translate('agentPanel.attaching')}
        </li>
      )}
      {attachments.map((attachment) => (
        <AttachmentChip key={attachment.mediaId} attachment={attachment} />
      ))}
    </ul>
  )
}

function AttachmentChip({ attachment: { mediaId, fileName, kind } }: { attachment: Attachment }) {
  const translate = useTranslate()
  // Undefined when the library holds no record under this id. The chip then falls back to the icon
  // for an empty MIME type and still shows its name and remove button.
  const media = useStore(MediaLibraryStore, ({ mediaById }) => mediaById[mediaId])
  const KindIcon = mediaIconOf(media?.mimeType ?? '')
  return (
    <li data-tooltip={translate('agentPanel.attachmentInAssets')}>
      {kind === 'image' && media ? <Thumbnail media={media} /> : <KindIcon size={12} />}
      <span>{fileName}</span>
      <Button
        variant="ghost"
        size="icon-xs"
        aria-label={translate('agentPanel.removeAttachment', { name: fileName })}
        onClick={() => removeAttachment(mediaId)}
      >
        <CloseIcon />
      </Button>
    </li>
  )
}

function Thumbnail({ media }: { media: MediaMetadata }) {
  const url = useThumbnail(media)
  const Icon = mediaIconOf(media.mimeType)
  // The icon stands in until there is a URL. The image has an empty alt because the file name is
  // written beside it.
  return url ? <img src={url} alt="" draggable={false} /> : <Icon size={12} />
}
