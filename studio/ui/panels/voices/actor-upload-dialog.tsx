/*
 * Leads from a photo to a finished presenter in three steps: photo and consent, then name and
 * gender, then waiting for the creation. The dialog holds the photo, the step and the last error,
 * while each step keeps its own form state and loses it when another step replaces it. Success is
 * handed to the caller, who also has to close the dialog. A failure leads back to the details with
 * a message, and the photo is kept.
 */
import { type FormEvent, useEffect, useMemo, useState } from 'react'
import { notices } from '@/base/notices'
import { errorText } from '@/base/text-error'
import { keysIn } from '@/base/translate'
import { createPresenter, type Presenter } from '@/creation/generation/presenters'
import { assertDrawableFile } from '@/storage/intake/svg-uses'
import { Button } from '@/ui/kit/button'
import { Dialog, DialogContent, DialogFooter, DialogHeading, DialogTitle } from '@/ui/kit/dialog'
import { Input } from '@/ui/kit/input'
import { Select, SelectContent, SelectItem, SelectTrigger } from '@/ui/kit/select'
import { useTranslate } from '@/ui/kit/use-translate'
import { FormField } from '@/ui/shell/home/form-field'
import { pickPlainFiles } from '../media/import-media'
import './actor-upload-dialog.css'
import { UploadConsent } from './upload-consent'

/**
 * Counts the characters as typed, including spaces that are trimmed off on submit.
 */
const LONGEST_NAME = 60
const TIPS = {
  best: keysIn('editor.create.avatar.tips.best', ['front', 'light', 'sharp']),
  avoid: keysIn('editor.create.avatar.tips.avoid', ['covered', 'group', 'filters']),
}
const GENDERS = ['female', 'male'] as const
/**
 * Goes by the type that the browser reports, so 'image/png' passes and a file with an empty type
 * does not.
 */
const isPhoto = ({ type }: File) => type.startsWith('image/')

interface ActorUploadDialogProps {
  onClose(): void
  onCreated(presenter: Presenter): void
}

/** Makes a presenter of a photo, once the person has confirmed the right to use it. */
export default function ActorUploadDialog({ onClose, onCreated }: ActorUploadDialogProps) {
  const translate = useTranslate()
  // Kept here and not in the photo step, so that it survives going on to the details and back.
  const [photo, setPhoto] = useState<File | null>(null)
  // Goes from 'photo' to 'details' to 'creating'. Back leads from the details to the photo, and a
  // failed creation leads from 'creating' to the details.
  const [step, setStep] = useState<'photo' | 'details' | 'creating'>('photo')
  const [error, setError] = useState<string | null>(null)
  const photoUrl = usePhotoUrl(photo)
  // Takes the arguments of createPresenter as they are; the photo is added to the name and gender
  // where the details step is rendered.
  const create = async (details: Parameters<typeof createPresenter>[0]) => {
    // Set before the request starts. In this step the close button is hidden and requests to close
    // are ignored, so the dialog stays until there is an outcome.
    setStep('creating')
    setError(null)
    try {
      // The step stays at 'creating' after success, since the caller is expected to take the
      // dialog away.
      onCreated(await createPresenter(details))
    } catch (failure) {
      setError(errorText(failure as Error, translate('common.tryAgain')))
      setStep('details')
    }
  }
  return (
    <Dialog open onOpenChange={(isOpen) => !isOpen && step !== 'creating' && onClose()}>
      <DialogContent className="quobrix-actor-upload" showCloseButton={step !== 'creating'}>
        {step !== 'creating' && <DialogHeading title={translate('editor.create.avatar.newPresenter')} />}
        {step === 'photo' && (
          <PhotoStep photoUrl={photoUrl} onPhoto={setPhoto} onContinue={() => setStep('details')} />
        )}
        {step === 'details' && photo && (
          <DetailsStep
            photoUrl={photoUrl}
            error={error}
            onBack={() => setStep('photo')}
            onCreate={(details) => create({ photo, ...details })}
          />
        )}
        {step === 'creating' && (
          <div className="quobrix-actor-creating" role="status">
            <span>{photoUrl && <img src={photoUrl} alt="" />}</span>
            <DialogTitle>{translate('editor.create.avatar.creating')}</DialogTitle>
            <p>{translate('editor.create.avatar.creatingHint')}</p>
          </div>
        )}
      </DialogContent>
    </Dialog>
  )
}

function PhotoStep(props: {
  photoUrl: string | null
  onPhoto(photo: File | null): void
  onContinue(): void
}) {
  const { photoUrl, onPhoto, onContinue } = props
  const translate = useTranslate()
  // Lives only as long as this step is shown, so consent has to be given again after coming back
  // from the details.
  const [isAllowed, setAllowed] = useState(false)
  // Serves both the file picker and a drop. A photo that fails the check is reported and never
  // reaches the dialog, so the step stays as it was.
  const take = async (files: readonly File[]) => {
    // Of several dropped files the first image counts and the rest are ignored. Without an image
    // the photo stays null and the add button remains.
    const photo = files.find(isPhoto) ?? null
    try {
      // Must finish before the photo is passed on, because passing it on makes the preview draw
      // it.
      if (photo) await assertDrawableFile(photo)
      onPhoto(photo)
    } catch (error) {
      notices.error(translate('editor.create.avatar.uploadFailed'), {
        description: errorText(error as Error),
      })
    }
  }
  return (
    <>
      <div className="quobrix-actor-tips">
        {(['best', 'avoid'] as const).map((kind) => (
          <section key={kind} data-kind={kind}>
            <h3>{translate(`editor.create.avatar.tips.${kind}.title`)}</h3>
            <ul>
              {TIPS[kind].map(([tip, key]) => (
                <li key={tip}>{translate(key)}</li>
              ))}
            </ul>
          </section>
        ))}
      </div>
      {photoUrl ? (
        <div className="quobrix-actor-photo">
          <img src={photoUrl} alt="" />
          <Button variant="secondary" onClick={() => onPhoto(null)}>
            {translate('editor.create.avatar.discardPhoto')}
          </Button>
        </div>
      ) : (
        <button
          type="button"
          className="quobrix-actor-photo"
          onClick={async () => take(await pickPlainFiles({ accept: 'image/*', multiple: false }))}
          onDragOver={(event) => event.preventDefault()}
          onDrop={(event) => {
            // Keeps the browser from opening the dropped file in place of the page. The handler
            // for dragging over is needed too, as without it no drop would be delivered.
            event.preventDefault()
            // Copied into an array because a FileList has no find method.
            take([...event.dataTransfer.files])
          }}
        >
          {translate('editor.create.avatar.addPhoto')}
        </button>
      )}
      <UploadConsent
        text={translate('editor.create.avatar.consent')}
        checked={isAllowed}
        onChange={setAllowed}
      />
      <DialogFooter>
        <Button disabled={!photoUrl || !isAllowed} onClick={onContinue}>
          {translate('editor.create.avatar.continue')}
        </Button>
      </DialogFooter>
    </>
  )
}

/**
 * Collects the name and gender and shows the error of the previous attempt, if there was one.
 */
function DetailsStep(props: {
  photoUrl: string | null
  error: string | null
  onBack(): void
  onCreate(details: { name: string; gender: 'male' | 'female' }): void
}) {
  const { photoUrl, error, onBack, onCreate } = props
  const translate = useTranslate()
  const [name, setName] = useState('')
  const [gender, setGender] = useState<(typeof GENDERS)[number]>('female')
  // Runs for the button and for Enter in the name field. The default is prevented because the
  // browser would otherwise submit the form and load a page.
  const submit = (event: FormEvent) => {
    event.preventDefault()
    // The name is checked and passed on without outer spaces: "  Ada " is sent as "Ada", and a
    // name of spaces alone sends nothing.
    if (name.trim()) onCreate({ name: name.trim(), gender })
  }
  return (
    <form onSubmit={submit}>
      {photoUrl && <img className="quobrix-actor-round" src={photoUrl} alt="" />}
      <FormField label={translate('editor.create.avatar.name')}>
        <Input
          maxLength={LONGEST_NAME}
          placeholder={translate('editor.create.avatar.namePlaceholder')}
          value={name}
          onChange={({ target }) => setName(target.value)}
        />
      </FormField>
      <Select value={gender} onValueChange={(next) => setGender(next as typeof gender)}>
        <FormField label={translate('editor.create.avatar.gender')}>
          <SelectTrigger />
        </FormField>
        <SelectContent>
          {GENDERS.map((id) => (
            <SelectItem key={id} value={id}>
              {translate(`editor.create.avatar.genders.${id}`)}
            </SelectItem>
          ))}
        </SelectContent>
      </Select>
      {error && <p role="alert">{error}</p>}
      <DialogFooter>
        <Button variant="secondary" onClick={onBack}>
          {translate('editor.create.avatar.back')}
        </Button>
        <Button type="submit" disabled={!name.trim()}>
          {translate('editor.create.avatar.create')}
        </Button>
      </DialogFooter>
    </form>
  )
}

/**
 * Gives the photo an address that an image can show, or null without a photo. The browser holds on
 * to the file behind such an address until it is revoked, so each one is released here.
 */
function usePhotoUrl(photo: File | null): string | null {
  // Memoised so that a render for another reason, such as a change of step, does not make a
  // further address for the same photo.
  const url = useMemo(() => photo && URL.createObjectURL(photo), [photo])
  // The cleanup holds the address it was made with, so a new photo releases the old one, and
  // unmounting releases the last.
  useEffect(() => () => void (url && URL.revokeObjectURL(url)), [url])
  return url
}
