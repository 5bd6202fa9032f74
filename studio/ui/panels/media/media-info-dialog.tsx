/*
 * Lists the known facts of one medium in a dialog and, when it has an attribution, its provenance
 * with a button that copies it as text. Both parts build pairs of label and value, and FactList
 * skips a pair without a value, so a fact that is not known is passed on as undefined instead of
 * being branched around. The copied text follows the same rule and so holds the same facts as the
 * list on screen.
 */
import { Check, Copy } from 'lucide'
import { useState } from 'react'
import { interfaceLanguage, type TextIn } from '@/base/translate'
import { formatDurationText } from '@/document/values/timecode'
import type { MediaMetadata } from '@/storage/records'
import { IconButton } from '@/ui/kit/button'
import { Dialog, DialogContent, DialogHeading } from '@/ui/kit/dialog'
import { createIcon } from '@/ui/kit/icon'
import { frameRateText } from '@/ui/kit/number-text'
import { useTranslate } from '@/ui/kit/use-translate'
import { fileSizeText } from '@/ui/panels/export/file-size'
import './media-info-dialog.css'

const CopyIcon = createIcon(Copy, 'CopyIcon')
const CopiedIcon = createIcon(Check, 'CopiedIcon')

const SHOWS_COPIED_MS = 2_000

/**
 * An undefined or empty value means that the row is not shown.
 */
type Fact = readonly [label: string, value: string | undefined]

interface MediaInfoDialogProps {
  media: MediaMetadata
  onClose(): void
  returnFocus(event: Event): void
}

export function MediaInfoDialog({ media, onClose, returnFocus }: MediaInfoDialogProps) {
  const translate = useTranslate()
  const label = (name: TextIn<'media.info'>) => translate(`media.info.${name}`)
  const { fileName, mimeType, width, height, duration, fps, codec, audioCodec, fileSize } = media
  // A width, length or rate of 0 gives undefined, and with neither codec the join gives an empty
  // string; each makes its row disappear. A medium with a width of 1920 and a height of 1080 shows
  // 1920 × 1080.
  const facts: Fact[] = [
    [label('kind'), mimeType],
    [label('size'), width > 0 ? `${width} × ${height}` : undefined],
    [label('length'), duration > 0 ? formatDurationText(duration) : undefined],
    [label('rate'), fps > 0 ? frameRateText(fps) : undefined],
    [label('codec'), [codec, audioCodec].filter(Boolean).join(', ')],
    [label('file'), fileSizeText(fileSize)],
  ]
  return (
    <Dialog open onOpenChange={(isOpen) => !isOpen && onClose()}>
      <DialogContent aria-describedby={undefined} onCloseAutoFocus={returnFocus}>
        <DialogHeading title={fileName} />
        <FactList facts={facts} />
        {media.attribution && <Provenance attribution={media.attribution} />}
      </DialogContent>
    </Dialog>
  )
}

function Provenance({ attribution }: { attribution: NonNullable<MediaMetadata['attribution']> }) {
  const translate = useTranslate()
  const label = (name: TextIn<'media.info.provenance'>) => translate(`media.info.provenance.${name}`)
  const { provider, title, author, license, sourceUrl, fetchedAt, via } = attribution
  // The license row stays even without a license and then says so in words; the other rows drop
  // out when their value is absent.
  const facts: Fact[] = [
    [label('site'), provider],
    [label('title'), title],
    [label('author'), author],
    [label('license'), license || label('noLicense')],
    [label('link'), sourceUrl],
    [label('fetched'), fetchTimeText(fetchedAt)],
    [label('via'), via],
  ]
  // Makes one line per fact, as "label: value". The empty array adds nothing to the flattened
  // list, so no blank line is left for an absent fact.
  const text = facts.flatMap(([name, value]) => (value ? `${name}: ${value}` : [])).join('\n')
  return (
    <section className="quobrix-media-provenance">
      <header>
        <h3>{label('heading')}</h3>
        <CopyButton text={text} />
      </header>
      <FactList facts={facts} />
    </section>
  )
}

/**
 * The labels serve as React keys, so no two facts of one list may share a label.
 */
function FactList({ facts }: { facts: readonly Fact[] }) {
  return (
    <dl className="quobrix-media-facts">
      {facts.map(
        ([name, value]) =>
          value && (
            <div key={name}>
              <dt>{name}</dt>
              <dd data-tooltip={value}>{value}</dd>
            </div>
          ),
      )}
    </dl>
  )
}

function CopyButton({ text }: { text: string }) {
  const translate = useTranslate()
  const [isCopied, setCopied] = useState(false)
  const label = translate('media.library.copyToClipboard')
  const copy = async () => {
    // Awaited first, so the check mark appears once the text is on the clipboard, and not at all
    // when the browser refuses the write.
    await navigator.clipboard.writeText(text)
    setCopied(true)
    setTimeout(() => setCopied(false), SHOWS_COPIED_MS)
  }
  return <IconButton icon={isCopied ? CopiedIcon : CopyIcon} label={label} onClick={copy} />
}

/**
 * An absent time and an unreadable one take the same path: both make an invalid Date, whose time
 * is NaN, and the row is left out. Without that test the list would show the words "Invalid Date".
 */
function fetchTimeText(fetchedAt: string | number | undefined): string | undefined {
  const time = new Date(fetchedAt ?? Number.NaN)
  if (Number.isNaN(time.getTime())) return undefined
  return time.toLocaleString(interfaceLanguage(), { dateStyle: 'medium', timeStyle: 'short' })
}
