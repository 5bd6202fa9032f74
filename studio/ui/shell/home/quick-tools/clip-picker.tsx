/*
 * Lets the person pick or drop one media file, and reports it to the caller as a prepared clip.
 * Both ways run through the same reader in the hook, which finds a usable file handle, prepares
 * the footage, and keeps the reading state and the problem text. The chosen clip belongs to the
 * caller and comes back as a prop, so a failed attempt leaves the earlier clip in place.
 */
import { Clapperboard, FileAudio, FileVideo, LoaderCircle } from 'lucide'
import { type DragEvent, useState } from 'react'
import { isAbortError } from '@/base/failures'
import { errorText, newReason, TextError } from '@/base/text-error'
import { holdsSpeech, prepareCreationFootage } from '@/creation/home/footage'
import type { FootageClip } from '@/creation/records'
import { formatDurationText } from '@/document/values/timecode'
import {
  collectDroppedFiles,
  hasMediaFilePickerSupport,
  showMediaFilePicker,
} from '@/storage/library/file-picker'
import { Button } from '@/ui/kit/button'
import { createIcon } from '@/ui/kit/icon'
import { useTranslate } from '@/ui/kit/use-translate'
import './clip-picker.css'

const EmptyIcon = createIcon(Clapperboard, 'EmptyIcon')
const VideoIcon = createIcon(FileVideo, 'VideoIcon')
const SoundIcon = createIcon(FileAudio, 'SoundIcon')
const ReadingIcon = createIcon(LoaderCircle, 'ReadingIcon')

interface ClipPickerProps {
  clip: FootageClip | null
  onChange(clip: FootageClip): void
  disabled: boolean
}

/** Takes one file with speech, picked or dropped. */
export function ClipPicker({ clip, onChange, disabled }: ClipPickerProps) {
  const translate = useTranslate()
  const { problem, reading, choose, drop } = useClipPicker(onChange)
  const [isOver, setIsOver] = useState(false)
  const isLocked = disabled || reading

  // Serves dragover as well as dragenter, since a browser allows a drop where these events are
  // cancelled. They are cancelled even while locked; just the highlight is held back then.
  const enter = (event: DragEvent) => {
    event.preventDefault()
    event.dataTransfer.dropEffect = 'copy'
    setIsOver(!isLocked)
  }
  // The event also fires when the pointer moves onto a child of the box, so the highlight goes
  // when the element entered lies outside. On leaving the window that element is null, which
  // counts as outside.
  const leave = (event: DragEvent<HTMLElement>) => {
    if (!event.currentTarget.contains(event.relatedTarget as Node | null)) setIsOver(false)
  }
  const take = (event: DragEvent) => {
    // Comes before the check of the lock: otherwise a file dropped while locked would be opened by
    // the browser in place of the page.
    event.preventDefault()
    setIsOver(false)
    if (!isLocked) void drop(event.dataTransfer)
  }
  return (
    <div className="quobrix-clip-picker" data-testid="quick-tool-clip">
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the button inside does the same by keyboard. */}
      <div
        data-over={isOver || undefined}
        onDragEnter={enter}
        onDragOver={enter}
        onDragLeave={leave}
        onDrop={take}
      >
        {reading ? (
          <ClipLine
            icon={<ReadingIcon className="quobrix-spinning" />}
            title={translate('quickTools.fields.readingClip')}
          />
        ) : clip ? (
          <ClipLine
            icon={clip.mediaType === 'video' ? <VideoIcon /> : <SoundIcon />}
            title={clip.file.name}
            detail={clipDetail(clip)}
          />
        ) : (
          <ClipLine
            icon={<EmptyIcon />}
            title={translate('quickTools.fields.dropClip')}
            detail={translate('quickTools.fields.dropClipHint')}
          />
        )}
        <Button variant="secondary" disabled={isLocked} onClick={choose}>
          {translate(clip ? 'quickTools.fields.replaceClip' : 'quickTools.fields.chooseClip')}
        </Button>
      </div>
      {problem && <p role="alert">{problem}</p>}
    </div>
  )
}

function ClipLine(props: { icon: React.ReactNode; title: string; detail?: string }) {
  const { icon, title, detail } = props
  return (
    <>
      <span className="quobrix-clip-picker-icon">{icon}</span>
      <p>
        <strong data-tooltip="">{title}</strong>
        {detail && <small>{detail}</small>}
      </p>
    </>
  )
}

/** Turns what is picked or dropped into a clip, or says why it cannot be one. */
function useClipPicker(onChange: (clip: FootageClip) => void) {
  const translate = useTranslate()
  const [problem, setProblem] = useState<string | null>(null)
  const [reading, setReading] = useState(false)
  const needsSpeech = translate('quickTools.fields.needsSpeech')

  const read = async (find: () => Promise<FileSystemFileHandle | null>) => {
    try {
      // Called before anything is awaited, because a drop's data can be read just during its event
      // and a file picker needs the person's recent click.
      const handle = await find()
      // Nothing was chosen, so an earlier problem and the present clip both stay.
      if (!handle) return
      setProblem(null)
      setReading(true)
      onChange({ ...(await prepareCreationFootage(await handle.getFile())), handle })
    } catch (error) {
      // An abort, such as a dismissed picker, is no problem to report.
      if (!isAbortError(error)) setProblem(errorText(error as Error, needsSpeech))
    } finally {
      setReading(false)
    }
  }

  return {
    problem,
    reading,
    choose: () =>
      read(async () => {
        if (!hasMediaFilePickerSupport()) {
          throw new TextError(newReason('errors.noLinkedFiles'))
        }
        const handles = await showMediaFilePicker()
        const usable = handles.find(holdsSpeech)
        // An empty pick ends quietly with null; files without a usable one among them are refused.
        if (handles.length > 0 && !usable) throw new Error(needsSpeech)
        return usable ?? null
      }),
    drop: (data: DataTransfer) =>
      read(async () => {
        const { supported, entries } = await collectDroppedFiles(data)
        if (!supported) throw new TextError(newReason('errors.dropUnsupported'))
        // The first usable file is taken and the others are ignored. Unlike an empty pick, a drop
        // without any files is refused too.
        const usable = entries.find(({ file }) => holdsSpeech(file))
        if (!usable) throw new Error(needsSpeech)
        return usable.handle
      }),
  }
}

/**
 * A video of 1920 × 1080 shows its duration, a dot and its size; a sound shows its duration alone.
 * With neither part the text is empty, and the line leaves the detail out.
 */
function clipDetail({ durationSeconds, mediaType, projectSettings }: FootageClip): string {
  const { width, height } = projectSettings
  return [
    durationSeconds !== undefined && formatDurationText(durationSeconds),
    mediaType === 'video' && `${width} × ${height}`,
  ]
    .filter(Boolean)
    .join(' · ')
}
