/*
 * Lets a person pick font files, imports them into the current project and sets the first imported
 * family on the given texts. The row only handles the picking and the busy state; importFonts does
 * the import, tells the outcome in notices and gives back the fonts that came in. It answers with
 * an empty list when the import throws, so the row needs no error handling around that call.
 */
import { useState } from 'react'
import { notices } from '@/base/notices'
import { translate } from '@/base/translate'
import { CurrentProjectStore } from '@/document/core/project-store'
import type { ImportedFontRecord } from '@/document/records'
import { importProjectFonts, pickFontFiles } from '@/storage/library/project-fonts'
import { createProjectGuard } from '@/storage/library/project-guard'
import { Button } from '@/ui/kit/button'
import { useTranslate } from '@/ui/kit/use-translate'
import { commitStepped } from '../inspector/property-edits'
import { PropertyRow } from '../inspector/property-rows'

/** Brings font files into the project and gives the texts the first of them. */
export function FontImportRow({ itemIds }: { itemIds: readonly string[] }) {
  const text = useTranslate()
  const [isImporting, setImporting] = useState(false)
  const choose = async () => {
    const files = await pickFontFiles({ multiple: true })
    // Nothing was picked, so the button is not even disabled for a moment.
    if (files.length === 0) return
    setImporting(true)
    const [first] = await importFonts(files)
    setImporting(false)
    // With no font imported the texts keep their family. Of several, only the first is applied;
    // the others are just added.
    if (first) commitStepped(itemIds, 'fontFamily', first.family)
  }
  return (
    <PropertyRow label={text('editor.fontImport.label')}>
      <Button variant="secondary" size="xs" disabled={isImporting} onClick={choose}>
        {text('editor.fontImport.choose')}
      </Button>
    </PropertyRow>
  )
}

/** Tells the outcome; the answer is what came in. */
async function importFonts(files: readonly File[]): Promise<ImportedFontRecord[]> {
  const projectId = CurrentProjectStore.getState().currentProject?.id ?? ''
  const { guard, dispose, canPublish } = createProjectGuard(projectId, new AbortController())
  try {
    // Files can fail one by one: of three with one bad, two arrive in added and one in failed, and
    // both are told.
    const { added, failed } = await importProjectFonts(files, { projectId, guard })
    const [first] = added
    if (first) {
      const { family } = first
      notices.success(translate('editor.fontImport.added', { count: added.length, family }))
    }
    for (const failure of failed) notices.error(translate('editor.fontImport.failed', { ...failure }))
    return added
  } catch (error) {
    // The error is told only as long as the guard still lets this import publish.
    if (canPublish()) notices.error((error as Error).message || translate('editor.fontImport.error'))
    return []
  } finally {
    // Runs after success and failure alike, so the guard is released either way.
    dispose()
  }
}
