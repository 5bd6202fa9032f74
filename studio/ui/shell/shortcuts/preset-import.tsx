/*
 * Reads a hotkey preset from a chosen file, shows what it would change, applies it on request and
 * can put the earlier keys back. The button hands a file to the hook's read, which ends in either
 * a preview or an error notice. Applying turns the preview into a report that carries the
 * overrides from before, and taking back restores them. The bar draws whichever of the two is set.
 * Nothing is written to the settings until the preview is applied.
 */
import { Upload } from 'lucide'
import { type ChangeEvent, useRef, useState } from 'react'
import { notices } from '@/base/notices'
import { StudioSettingsStore } from '@/base/settings'
import { type TextIn, translate } from '@/base/translate'
import { Button } from '@/ui/kit/button'
import { createIcon } from '@/ui/kit/icon'
import { useTranslate } from '@/ui/kit/use-translate'
import { type HotkeyImport, importHotkeyPreset } from '../editor/hotkey-presets'
import { replaceHotkeyOverrides } from './binding-edits'

const ImportIcon = createIcon(Upload, 'ImportIcon')

/** Far more than any set of keys needs. */
const LARGEST_PRESET_BYTES = 1_000_000

interface PresetImport {
  preview: { fileName: string; result: HotkeyImport } | null
  /** Of the preset that was applied last, with the keys from before it. */
  report: { text: string; previousOverrides: Record<string, string> } | null
  read(file: File): Promise<void>
  discard(): void
  applyImportedPreset(): void
  takeBack(): void
}

/**
 * The caller's resetCapture runs when a preset is applied, because a chosen command or an open
 * question about a taken key refers to the bindings from before.
 */
export function usePresetImport(resetCapture: () => void): PresetImport {
  const [preview, setPreview] = useState<PresetImport['preview']>(null)
  const [report, setReport] = useState<PresetImport['report']>(null)
  return {
    preview,
    report,
    async read(file) {
      // The chance to undo the last import ends as soon as another file is read, even if that file
      // then fails.
      setReport(null)
      try {
        // Checked before the text is read, so an oversized file is never loaded or parsed. A file
        // of exactly 1,000,000 bytes still passes.
        if (file.size > LARGEST_PRESET_BYTES) throw new Error('The preset is too large')
        const result = importHotkeyPreset(JSON.parse(await file.text()))
        // A file that parses but would change nothing counts as a failure, since applying it would
        // replace the person's own keys with none.
        if (result.importedCommandCount === 0) throw new Error('The preset names no known command')
        setPreview({ fileName: file.name, result })
      } catch {
        // Every failure above ends here, whether from size, JSON or content, and also drops the
        // preview of an earlier file. The messages of the thrown errors aren't shown.
        setPreview(null)
        notices.error(translate('projects.settings.hotkeys.importFailed', { name: file.name }), {
          description: translate('projects.settings.hotkeys.importFailedHint'),
        })
      }
    },
    discard: () => setPreview(null),
    applyImportedPreset() {
      if (!preview) return
      // Copied before the replacement below, or taking back would restore the imported keys. The
      // import replaces all overrides rather than merging: with SAVE on f2 and a preset that only
      // sets RAZOR_TOOL, SAVE loses its f2 until it is taken back.
      const previousOverrides = { ...StudioSettingsStore.getState().hotkeyOverrides }
      replaceHotkeyOverrides(preview.result.overrides)
      resetCapture()
      setPreview(null)
      setReport({ text: describeImport(preview.result), previousOverrides })
    },
    takeBack() {
      // Restores the whole set from before the import, so changes made to single keys since then
      // are lost too.
      if (report) replaceHotkeyOverrides(report.previousOverrides)
      setReport(null)
    },
  }
}

export function ImportPresetButton({ onFile }: { onFile(file: File): void }) {
  const translate = useTranslate()
  const field = useRef<HTMLInputElement>(null)
  const take = (event: ChangeEvent<HTMLInputElement>) => {
    // Picked out before the field is emptied, which also empties its list of files. A cancelled
    // choice gives no file, and nothing is called.
    const [file] = event.currentTarget.files ?? []
    // The same file can be chosen again.
    event.currentTarget.value = ''
    if (file) onFile(file)
  }
  return (
    <>
      <input ref={field} type="file" accept=".json,application/json" hidden onChange={take} />
      <Button variant="secondary" size="sm" onClick={() => field.current?.click()}>
        <ImportIcon />
        {translate('projects.settings.hotkeys.import')}
      </Button>
    </>
  )
}

/** What came of the file, before and after it is applied. */
export function PresetImportBar({ preview, report, ...actions }: PresetImport) {
  const translate = useTranslate()
  // A preview comes first, should a report be there as well.
  if (preview) {
    return (
      <div className="quobrix-shortcuts-bar" role="status">
        <p>
          <strong>{preview.fileName}</strong> {describeImport(preview.result)}
        </p>
        <Button variant="ghost" size="xs" onClick={actions.discard}>
          {translate('common.cancel')}
        </Button>
        <Button size="xs" onClick={actions.applyImportedPreset}>
          {translate('common.apply')}
        </Button>
      </div>
    )
  }
  if (!report) return null
  return (
    <div className="quobrix-shortcuts-bar" role="status">
      <p>{report.text}</p>
      <Button variant="ghost" size="xs" onClick={actions.takeBack}>
        {translate('hotkeys.commands.UNDO')}
      </Button>
    </div>
  )
}

function describeImport(result: HotkeyImport): string {
  const { importedCommandCount, remappedCommandCount, ignoredCommandCount, sourceVersion } = result
  const say = (key: TextIn<'projects.settings.hotkeys'>, values: object) =>
    translate(`projects.settings.hotkeys.${key}`, { ...values })
  // Counts of zero and a missing version become false and are filtered out. One imported, one
  // remapped, one ignored and version 3 read "1 command imported - 1 mapped to other commands - 1
  // ignored - Version 3" in English.
  return [
    say('importedCommands', { count: importedCommandCount }),
    remappedCommandCount > 0 && say('remappedCount', { count: remappedCommandCount }),
    ignoredCommandCount > 0 && say('ignoredCount', { count: ignoredCommandCount }),
    sourceVersion !== null && say('presetVersion', { version: sourceVersion }),
  ]
    .filter(Boolean)
    .join(' - ')
}
