/*
 * Edits the name and description of an existing project. The fields start from the given summary
 * and are checked on each render by the same rules as in the form for new projects. Saving closes
 * the dialog and passes the trimmed texts to the project actions, which store them.
 */
import { useState } from 'react'
import type { ProjectSummary } from '@/storage/records'
import { Button } from '@/ui/kit/button'
import { Dialog, DialogCloseButton, DialogContent, DialogFooter, DialogHeading } from '@/ui/kit/dialog'
import { Input } from '@/ui/kit/input'
import { Textarea } from '@/ui/kit/textarea'
import { useTranslate } from '@/ui/kit/use-translate'
import { FormField } from './form-field'
import { newProjectSchema } from './new-project-schema'
import { changeProjectDetails } from './project-actions'
import { closeProjectDialog } from './project-dialogs'

/** Name and description; the frame is changed in the editor, where its effect can be seen. */
export default function ProjectDetailsDialog({ project }: { project: ProjectSummary }) {
  const translate = useTranslate()
  // The summary fills the fields on mount only; a newer summary passed in later doesn't overwrite
  // what is being typed.
  const [name, setName] = useState(project.name)
  const [description, setDescription] = useState(project.description ?? '')
  // Picking the two fields is needed because the full schema also requires a size and a frame
  // rate, which this form doesn't have.
  const checked = newProjectSchema(translate)
    .pick({ name: true, description: true })
    .safeParse({ name, description })
  const problemOf = (field: string) => checked.error?.issues.find(({ path }) => path[0] === field)?.message

  const save = async () => {
    // A name of spaces alone fails the check, so trimming below can't produce an empty name. The
    // length limits apply before trimming and thus count spaces at the ends.
    if (!checked.success) return
    // Closes without waiting for storage. A failed write shows up as a notice from
    // changeProjectDetails, not in this form. An emptied description is sent as '' and not left
    // out.
    closeProjectDialog()
    await changeProjectDetails(project.id, { name: name.trim(), description: description.trim() })
  }

  return (
    <Dialog open onOpenChange={(open) => !open && closeProjectDialog()}>
      <DialogContent aria-describedby={undefined}>
        <form action={save} className="quobrix-form">
          <DialogHeading title={translate('projects.edit')} />
          <FormField label={translate('projects.form.name')} problem={problemOf('name')}>
            <Input value={name} onChange={(event) => setName(event.currentTarget.value)} />
          </FormField>
          <FormField label={translate('projects.form.description')} problem={problemOf('description')}>
            <Textarea value={description} onChange={(event) => setDescription(event.currentTarget.value)} />
          </FormField>
          <DialogFooter>
            <DialogCloseButton>{translate('common.cancel')}</DialogCloseButton>
            <Button type="submit" disabled={!checked.success}>
              {translate('projects.save')}
            </Button>
          </DialogFooter>
        </form>
      </DialogContent>
    </Dialog>
  )
}
