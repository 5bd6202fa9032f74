/*
 * Shows the files given to one input of a generation mode and lets more be added, from the file
 * dialog or, for image inputs, as a captured frame. Both ways meet in `add`, which hands the files
 * to the generation store under the mode and the input's key. Removal goes to the same place by
 * file id. The files themselves come in as props, so the list shown changes with what the parent
 * passes.
 */
import { Camera, LoaderCircle, Plus } from 'lucide'
import { useState } from 'react'
import { notices } from '@/base/notices'
import { errorText } from '@/base/text-error'
import { inputName } from '@/creation/generation/generation-request'
import { addGenerationReferences, removeGenerationReference } from '@/creation/generation/generation-store'
import type { GenerationInput, GenerationMode, GenerationReference } from '@/creation/generation/records'
import { Button } from '@/ui/kit/button'
import { createIcon } from '@/ui/kit/icon'
import { CloseIcon } from '@/ui/kit/icons'
import { useTranslate } from '@/ui/kit/use-translate'
import { pickPlainFiles } from '../media/import-media'

const AddIcon = createIcon(Plus, 'AddIcon')
const FrameIcon = createIcon(Camera, 'FrameIcon')
const BusyIcon = createIcon(LoaderCircle, 'BusyIcon')

interface ReferenceInputProps {
  mode: GenerationMode
  input: GenerationInput
  files: readonly GenerationReference[]
  /** Another input has to be filled first. */
  disabled: boolean
}

/** The files that the model works from. */
export function ReferenceInput({ mode, input, files, disabled }: ReferenceInputProps) {
  const translate = useTranslate()
  const { key, kind, max } = input
  const name = inputName(input)
  // With a `max` of 3 and three files, both ways to add vanish. `disabled` hides them too, but the
  // files already there can still be removed.
  const isFull = disabled || files.length >= max
  const add = async (added: readonly File[]) => {
    if (added.length === 0) return
    try {
      // A result above zero ends quietly. Zero for files that were handed in counts as a failure,
      // as a thrown error does, only without a description.
      if ((await addGenerationReferences(mode, key, added)) > 0) return
      notices.error(translate('editor.create.avatar.uploadFailed'))
    } catch (error) {
      notices.error(translate('editor.create.avatar.uploadFailed'), {
        description: errorText(error as Error),
      })
    }
  }
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset cannot be laid out as a row in every browser.
    <div className="quobrix-generate-field" role="group" aria-label={input.label ?? name}>
      <strong>{input.label ?? name}</strong>
      <div className="quobrix-generate-references">
        {files.map((file) => (
          <ReferenceThumb
            key={file.id}
            reference={file}
            onRemove={() => removeGenerationReference(mode, key, file.id)}
          />
        ))}
        {!isFull && (
          <>
            <Button
              variant="secondary"
              size="xs"
              aria-label={translate('editor.generate.addFileAs', { input: name })}
              onClick={async () => add(await pickPlainFiles({ accept: `${kind}/*`, multiple: max > 1 }))}
            >
              <AddIcon />
              {translate('editor.generate.addFile')}
            </Button>
            {kind === 'image' && <FrameReferenceButton spec={input} onAdd={add} />}
          </>
        )}
      </div>
    </div>
  )
}

/**
 * Chooses the preview by MIME type: a video element, an image, or for the rest, such as
 * 'audio/mpeg', the file name as text. The preview URL is only read here, neither made nor
 * released.
 */
function ReferenceThumb({ reference, onRemove }: { reference: GenerationReference; onRemove(): void }) {
  const translate = useTranslate()
  const { file, previewUrl } = reference
  const removeLabel = translate('composer.intake.remove', { name: file.name })
  return (
    <span className="quobrix-generate-thumb" data-tooltip={file.name}>
      {file.type.startsWith('video/') ? (
        <video src={previewUrl} muted preload="metadata" aria-label={file.name} />
      ) : file.type.startsWith('image/') ? (
        <img src={previewUrl} alt={file.name} />
      ) : (
        <small>{file.name}</small>
      )}
      <button type="button" aria-label={removeLabel} onClick={onRemove}>
        <CloseIcon size={12} />
      </button>
    </span>
  )
}

/**
 * Keeps its own busy state, so a capture for one input does not block the button of another.
 */
function FrameReferenceButton({ spec, onAdd }: { spec: GenerationInput; onAdd(files: File[]): void }) {
  const translate = useTranslate()
  const [isCapturing, setCapturing] = useState(false)
  const capture = async () => {
    setCapturing(true)
    try {
      // The capture code is loaded on click rather than with the panel. The import stands inside
      // the `try`, so the busy state is cleared even if loading fails.
      const { captureFrameReference } = await import('@/creation/generation/frame-reference')
      // A capture that throws becomes null, so it ends in the same notice as one that yields no
      // file.
      const file = await captureFrameReference().catch(() => null)
      // Not awaited: the button is free again once the frame is taken, while the store may still
      // be adding it. `add` reports its own errors.
      if (file) onAdd([file])
      else notices.error(translate('editor.generate.frameFailed'))
    } finally {
      setCapturing(false)
    }
  }
  return (
    <Button
      variant="secondary"
      size="xs"
      disabled={isCapturing}
      aria-label={translate('editor.generate.frameAs', { input: inputName(spec) })}
      data-tooltip={translate('editor.generate.frameHint')}
      onClick={capture}
    >
      {isCapturing ? <BusyIcon className="quobrix-spinning" /> : <FrameIcon />}
      {translate('editor.generate.frame')}
    </Button>
  )
}
