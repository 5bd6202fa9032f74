/*
 * Turns a script, a voice and, for an avatar, a presenter into one request, and shows its price
 * before it is sent. The trimmed script is the base of everything: completeness, estimated length,
 * credits and the text in the request all come from it on each render. `useVoice` fills in a voice
 * by itself, so a voiceover needs only a script, while a presenter has to be picked. Submitting
 * goes through `make`, which builds the part that both tools share and adds the avatar's own
 * fields where they apply.
 */
import { avatarCredits, narrationSeconds, voiceoverCredits } from '@quobrix/agent-core/plan/figures'
import { useEffect, useState } from 'react'
import type { Presenter } from '@/creation/generation/presenters'
import { SERVICE_PRICES } from '@/creation/generation/service-prices'
import { listVoices, type Voice } from '@/creation/generation/voices'
import type { ProjectSummary } from '@/storage/records'
import { ChevronDownIcon } from '@/ui/kit/icons'
import { Textarea } from '@/ui/kit/textarea'
import { useTranslate } from '@/ui/kit/use-translate'
import { AvatarPicker } from '@/ui/panels/voices/avatar-picker'
import { voiceLanguages } from '@/ui/panels/voices/voice-languages'
import { VoiceSelector } from '@/ui/panels/voices/voice-selector'
import { ChoiceChip } from './choice-chip'
import { QuickToolForm, RunButton } from './quick-tool-form'
import { NEW_PROJECT, TargetChip } from './target-chip'
import type { QuickToolRun } from './use-quick-tool-run'

/**
 * Counted in characters by the textarea, on the raw input; the trimmed text can only be shorter.
 */
const LONGEST_SCRIPT = 5_000
const RESOLUTIONS = ['480p', '720p'] as const

interface NarrationFormProps {
  tool: 'avatar' | 'voiceover'
  run: QuickToolRun
  recent: readonly ProjectSummary[]
}

/** Has a script read aloud, with or without a face. */
export default function NarrationForm({ tool, run, recent }: NarrationFormProps) {
  const translate = useTranslate()
  const [script, setScript] = useState('')
  const [voice, setVoice] = useVoice()
  const [presenter, setPresenter] = useState<Presenter | null>(null)
  const [language, setLanguage] = useState('en')
  const [resolution, setResolution] = useState<(typeof RESOLUTIONS)[number]>('480p')
  const [target, setTarget] = useState(NEW_PROJECT)
  // One value for both menus, so that at most one of them can be open.
  const [opened, setOpened] = useState<'voice' | 'presenter' | null>(null)
  const isAvatar = tool === 'avatar'
  // Blanks around the script neither count as a script nor enter the price; a script of spaces
  // alone leaves the form incomplete.
  const text = script.trim()
  // The presenter counts only for an avatar; a voiceover is complete with `presenter` still null.
  const isComplete = text !== '' && voice !== null && (!isAvatar || presenter !== null)
  const seconds = narrationSeconds(text, 'steady')
  // An avatar pays for the speech and for the picture, the latter by estimated seconds and
  // resolution. A voiceover adds 0 for the picture. The same figure is shown on the button and
  // sent in the request, so the two cannot differ.
  const credits =
    voiceoverCredits(text, SERVICE_PRICES.tts) +
    (isAvatar ? avatarCredits(seconds, resolution, SERVICE_PRICES.avatar) : 0)

  const make = async () => {
    // Besides stopping an unfinished form, this lets the compiler take `voice` as present below.
    if (!isComplete) return
    const narration = {
      voice: { id: voice.id, name: voice.name },
      script: text,
      language,
      credits,
      ...(target !== NEW_PROJECT && { target }),
    }
    // `presenter!` holds because `isComplete` demands a presenter for an avatar. The compiler
    // cannot derive that, since the condition also passes for a voiceover without one.
    await run.go(
      isAvatar
        ? { tool: 'avatar', actor: presenter!.id, resolution, ...narration }
        : { tool: 'voiceover', ...narration },
    )
  }
  // Gives a picker its controlled open state. With `opened` at 'voice', `menu('voice').open` is
  // true and `menu('presenter').open` is false; opening the presenter menu replaces the value and
  // so closes the other.
  const menu = (name: 'voice' | 'presenter') => ({
    open: opened === name,
    onOpenChange: (isOpen: boolean) => setOpened(isOpen ? name : null),
  })
  return (
    <QuickToolForm
      tool={tool}
      onRun={make}
      note={isAvatar ? undefined : translate('quickTools.notes.voiceover')}
      error={run.error}
      main={
        <Textarea
          rows={5}
          maxLength={LONGEST_SCRIPT}
          aria-label={translate('quickTools.fields.script')}
          placeholder={translate(
            isAvatar ? 'editor.create.avatar.placeholder' : 'quickTools.fields.voiceoverPlaceholder',
          )}
          disabled={run.running}
          value={script}
          onChange={({ target: field }) => setScript(field.value)}
        />
      }
      chips={
        <>
          {isAvatar && (
            <AvatarPicker {...menu('presenter')} selectedId={presenter?.id} onPick={setPresenter}>
              <button type="button" className="quobrix-choice-chip" disabled={run.running}>
                <span>{translate('quickTools.fields.presenter')}</span>
                <strong>{presenter?.name ?? translate('editor.create.avatar.choose')}</strong>
                <ChevronDownIcon size={12} />
              </button>
            </AvatarPicker>
          )}
          <VoiceSelector {...menu('voice')} selectedId={voice?.id} language={language} onPick={setVoice}>
            <button type="button" className="quobrix-choice-chip" disabled={run.running}>
              <span>{translate('quickTools.fields.voice')}</span>
              <strong>{voice?.name ?? translate('quickTools.fields.chooseVoice')}</strong>
              <ChevronDownIcon size={12} />
            </button>
          </VoiceSelector>
          <ChoiceChip
            label={translate('quickTools.fields.language')}
            value={language}
            choices={voiceLanguages().map(({ code, name }) => ({ id: code, label: name }))}
            onChange={setLanguage}
            disabled={run.running}
          />
          {isAvatar && (
            <ChoiceChip
              label={translate('editor.create.avatar.quality')}
              value={resolution}
              choices={RESOLUTIONS.map((id) => ({ id, label: id }))}
              onChange={(id) => setResolution(id as typeof resolution)}
              disabled={run.running}
            />
          )}
        </>
      }
      target={<TargetChip recent={recent} value={target} onChange={setTarget} disabled={run.running} />}
      action={
        <RunButton
          label={translate(`quickTools.tools.${tool}.run`)}
          price={isComplete ? translate('editor.generate.credits', { count: credits }) : undefined}
          disabled={!isComplete}
          running={run.running}
        />
      }
    />
  )
}

/** The first voice of the service, until the person picks another. */
function useVoice() {
  const [voice, setVoice] = useState<Voice | null>(null)
  useEffect(() => {
    const takeFirst = async () => {
      const [first] = await listVoices()
      // The updater sees the state as it is when the list arrives, so a voice picked while it was
      // loading is kept. An empty list gives no `first`, the voice stays null, and the form
      // remains incomplete until one is picked.
      setVoice((picked) => picked ?? first ?? null)
    }
    // The picker tells why there are no voices.
    takeFirst().catch(() => {})
  }, [])
  return [voice, setVoice] as const
}
