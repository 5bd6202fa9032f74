/*
 * Collects the settings of a new project in a form and creates the project on submit. One state
 * object holds the raw field values, and field changes are merged into it as patches. Each render
 * validates that object, and the single result feeds the messages under the fields, the submit
 * button and the data handed to storage. Once the project is made, the dialog closes and the
 * router moves to its editor; if it can't be made, the failure is reported and the form stays open
 * with its values.
 */
import { useNavigate } from '@tanstack/react-router'
import { type ChangeEvent, useState } from 'react'
import { newReason, TextError } from '@/base/text-error'
import { FRAME_PRESETS } from '@/creation/home/frame-presets'
import { DEFAULT_CANVAS } from '@/document/values/default-canvas'
import { createProject } from '@/storage/workspace/project-list'
import { canPickFolder } from '@/storage/workspace/system-picker'
import { Button } from '@/ui/kit/button'
import { ColorField } from '@/ui/kit/color-field'
import { Dialog, DialogCloseButton, DialogContent, DialogFooter, DialogHeading } from '@/ui/kit/dialog'
import { Input } from '@/ui/kit/input'
import { NumberInput } from '@/ui/kit/number-input'
import { frameRateText } from '@/ui/kit/number-text'
import { Choice } from '@/ui/kit/select'
import { Textarea } from '@/ui/kit/textarea'
import { useTranslate } from '@/ui/kit/use-translate'
import { FormField } from './form-field'
import { ProjectFramePreview } from './frame-artwork'
import { FRAME_RATES } from './frames'
import { reportFailedCreation } from './new-project'
import { type NewProjectValues, newProjectSchema } from './new-project-schema'
import { PROJECT_CHOICES } from './project-choices'
import { closeProjectDialog, openProjectImport } from './project-dialogs'
import './new-project-dialog.css'

/** Makes a project in the frame that the person sets and opens it. */
export default function NewProjectDialog() {
  const translate = useTranslate()
  const navigate = useNavigate()
  // True from submit until the attempt has ended; it disables the submit button and swaps its
  // label.
  const [isBusy, setIsBusy] = useState(false)
  // Only the object of the first render counts, so a later change of language leaves the name in
  // the field as it is. The background colour stands after the spread and therefore wins over one
  // from the defaults.
  const [values, setValues] = useState<NewProjectValues>({
    name: translate('projects.form.untitledName'),
    ...DEFAULT_CANVAS,
    backgroundColor: '#000000',
  })
  // The values may be invalid while someone types, so this uses safeParse, which returns the
  // issues and doesn't throw. Building the schema with the current translate keeps the messages in
  // the language shown.
  const checked = newProjectSchema(translate).safeParse(values)
  // One field can break several rules at once; the first issue in the list is the one shown.
  // Fields without an issue give undefined.
  const problemOf = (field: keyof NewProjectValues) =>
    checked.error?.issues.find(({ path }) => path[0] === field)?.message

  // Merges into the latest state and not into the values of this render, so two patches made
  // before the next render don't undo each other.
  const change = (patch: Partial<NewProjectValues>) => setValues((earlier) => ({ ...earlier, ...patch }))
  // Props that tie a text field to the state. A description that is still undefined becomes '',
  // which keeps the field controlled from the start.
  const text = (field: 'name' | 'description') => ({
    value: values[field] ?? '',
    onChange: ({ currentTarget }: ChangeEvent<HTMLInputElement | HTMLTextAreaElement>) =>
      change({ [field]: currentTarget.value }),
  })
  // An emptied number field is kept as NaN, because the state's type wants a number, and is shown
  // as null. Clearing the width stores NaN, the integer rule of the schema rejects it, and the
  // submit button stays disabled until a valid number is back.
  const pixels = (field: 'width' | 'height') => ({
    inputMode: 'numeric' as const,
    value: Number.isNaN(values[field]) ? null : values[field],
    onChange: (value: number | null) => change({ [field]: value ?? Number.NaN }),
  })

  // Runs as the action of the form. The guard also narrows the type: checked.data can be used
  // below it only because the parse succeeded.
  const create = async () => {
    if (!checked.success) return
    setIsBusy(true)
    try {
      // The schema lets the description be absent, while createProject is given a string in any
      // case. Parsed data is used here, not the raw state.
      const { description = '', ...settings } = checked.data
      const { success, project, error } = await createProject({ ...settings, description })
      // A refusal that comes back as a result is turned into a throw, so it takes the same path
      // through the catch as an error thrown by storage.
      if (!success || !project) throw new TextError(error ?? newReason('errors.projectNotMade'))
      // Reached only when the project exists; after a refusal the dialog must stay open for
      // another try.
      closeProjectDialog()
      await navigate({ to: '/editor/$projectId', params: { projectId: project.id } })
    } catch (error) {
      reportFailedCreation(error)
    } finally {
      // Runs after failure too; without it the button would stay disabled and the form could not
      // be sent again.
      setIsBusy(false)
    }
  }

  // The preset is derived from the size and not stored. Typing a width and height that equal a
  // preset selects it, and changing either one to a size without a preset turns the choice into
  // 'custom', which is listed only in that case.
  const preset = FRAME_PRESETS.find(({ width, height }) => width === values.width && height === values.height)
  return (
    <Dialog open onOpenChange={(open) => !open && closeProjectDialog()}>
      <DialogContent className="quobrix-new-project">
        <form action={create} className="quobrix-form">
          <DialogHeading
            title={translate('projects.form.title')}
            description={translate('projects.form.hint')}
          />
          <div className="quobrix-new-project-columns">
            <div className="quobrix-form">
              <FormField label={translate('projects.form.name')} problem={problemOf('name')}>
                <Input {...text('name')} onFocus={(event) => event.currentTarget.select()} />
              </FormField>
              <FormField label={translate('projects.form.frame')}>
                <Choice
                  value={preset?.id ?? 'custom'}
                  options={[
                    ...FRAME_PRESETS.map(({ id }) => id),
                    ...(preset ? [] : (['custom'] as const)),
                  ].map((id) => [id, translate(`projects.frames.${id}`)])}
                  onChange={(id) => {
                    // The id 'custom' matches no preset, so the current values are used and the
                    // size stays as it is. The frame rate isn't touched by either kind of choice.
                    const { width, height } = FRAME_PRESETS.find((one) => one.id === id) ?? values
                    change({ width, height })
                  }}
                />
              </FormField>
              <div className="quobrix-new-project-size">
                <FormField label={translate('projects.form.width')} problem={problemOf('width')}>
                  <NumberInput {...pixels('width')} />
                </FormField>
                <FormField label={translate('projects.form.height')} problem={problemOf('height')}>
                  <NumberInput {...pixels('height')} />
                </FormField>
                <FormField label={translate('projects.form.fps')} problem={problemOf('fps')}>
                  <Choice
                    value={String(values.fps)}
                    options={FRAME_RATES.map((rate) => [String(rate), frameRateText(rate)])}
                    onChange={(rate) => change({ fps: Number(rate) })}
                  />
                </FormField>
              </div>
            </div>
            <ProjectFramePreview
              template={{
                id: preset?.id ?? 'custom',
                width: values.width,
                height: values.height,
                fps: values.fps,
              }}
            />
          </div>
          <details>
            <summary>{translate('projects.form.more')}</summary>
            <div className="quobrix-new-project-more">
              <FormField label={translate('projects.form.description')} problem={problemOf('description')}>
                <Textarea {...text('description')} />
              </FormField>
              <FormField label={translate('projects.form.backgroundColor')}>
                <ColorField
                  color={values.backgroundColor ?? '#000000'}
                  onLiveChange={(backgroundColor) => change({ backgroundColor })}
                  onCommit={(backgroundColor) => change({ backgroundColor })}
                />
              </FormField>
              {PROJECT_CHOICES.map(({ field, values: choices }) => (
                <FormField key={field} label={translate(`projects.form.${field}`)}>
                  <Choice
                    value={values[field] ?? choices[0]![0]}
                    options={choices.map(([value, key]) => [value, translate(key)])}
                    onChange={(value) => change({ [field]: value })}
                  />
                </FormField>
              ))}
            </div>
          </details>
          <DialogFooter>
            {canPickFolder() && (
              <Button variant="ghost" className="quobrix-new-project-import" onClick={openProjectImport}>
                {translate('projects.import.open')}
              </Button>
            )}
            <DialogCloseButton>{translate('common.cancel')}</DialogCloseButton>
            <Button type="submit" disabled={isBusy || !checked.success}>
              {translate(isBusy ? 'projects.form.creating' : 'projects.form.create')}
            </Button>
          </DialogFooter>
        </form>
      </DialogContent>
    </Dialog>
  )
}
