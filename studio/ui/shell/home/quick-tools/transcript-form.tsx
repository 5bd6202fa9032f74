/*
 * Asks for a clip and a spoken language, plus a caption look when the tool is 'captions', and
 * starts the run with them. The clip is the one thing that must be chosen, since language and look
 * begin with a stored or default id. Those two are written back to storage only when the run
 * reports that it has started. The same component serves both tools, and `tool` decides whether
 * the look is shown, sent and kept.
 */
import { useState } from 'react'
import { keepText, storedChoice } from '@/base/stored-value'
import type { FootageClip } from '@/creation/records'
import { captionStyleName } from '@/locales/catalogue-names'
import { captionGalleryRecipes, DEFAULT_CAPTION_RECIPE_ID } from '@/text/captions/recipes'
import { useTranslate } from '@/ui/kit/use-translate'
import { spokenLanguages } from '../spoken-languages'
import { ChoiceChip } from './choice-chip'
import { ClipPicker } from './clip-picker'
import { QuickToolForm, RunButton } from './quick-tool-form'
import type { QuickToolRun } from './use-quick-tool-run'

const LOOK_KEY = 'quobrix:quick-tools:look'
const LANGUAGE_KEY = 'quobrix:quick-tools:language'

/** Puts the words of a clip into its picture, or beside it as text to edit by. */
export default function TranscriptForm({
  tool,
  run,
}: {
  tool: 'captions' | 'transcribe'
  run: QuickToolRun
}) {
  const translate = useTranslate()
  const looks = captionGalleryRecipes().map((recipe) => ({ id: recipe.id, label: captionStyleName(recipe) }))
  // 'auto' stands first and is also the fallback id below, so it has to remain among the choices.
  const languages = [
    { id: 'auto', label: translate('quickTools.fields.anyLanguage') },
    ...spokenLanguages().map(({ code, name }) => ({ id: code, label: name })),
  ]
  const [clip, setClip] = useState<FootageClip | null>(null)
  // The initialisers are functions, so storage is read on mount and not at every render. The ids
  // of the current choices are passed along as the values that may be restored.
  const [look, setLook] = useState(() => storedChoice(LOOK_KEY, idsOf(looks), DEFAULT_CAPTION_RECIPE_ID))
  const [language, setLanguage] = useState(() => storedChoice(LANGUAGE_KEY, idsOf(languages), 'auto'))

  const start = async () => {
    if (!clip) return
    const spoken = { clip, language: { id: language } }
    // The callback runs after the runner has succeeded, so a request that fails before that leaves
    // the stored choices as they were. Transcribing shows no look chip, so it leaves the stored
    // look untouched.
    await run.go(tool === 'captions' ? { tool, ...spoken, look } : { tool, ...spoken }, () => {
      keepText(LANGUAGE_KEY, language)
      if (tool === 'captions') keepText(LOOK_KEY, look)
    })
  }
  return (
    <QuickToolForm
      tool={tool}
      onRun={start}
      note={translate(`quickTools.notes.${tool}`)}
      error={run.error}
      main={<ClipPicker clip={clip} onChange={setClip} disabled={run.running} />}
      chips={
        <>
          {tool === 'captions' && (
            <ChoiceChip
              label={translate('quickTools.fields.look')}
              value={look}
              choices={looks}
              onChange={setLook}
              disabled={run.running}
            />
          )}
          <ChoiceChip
            label={translate('quickTools.fields.language')}
            value={language}
            choices={languages}
            onChange={setLanguage}
            disabled={run.running}
          />
        </>
      }
      action={
        <RunButton label={translate(`quickTools.tools.${tool}.run`)} disabled={!clip} running={run.running} />
      }
    />
  )
}

function idsOf(choices: readonly { id: string }[]): string[] {
  return choices.map(({ id }) => id)
}
