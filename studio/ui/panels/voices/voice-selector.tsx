/*
 * Lets the person pick a voice from a searchable list or clone a new one. The caller holds the
 * open state and the selected id, while VoiceSelector itself remembers just whether cloning is
 * under way. A voice chosen in a row and a voice made in the clone dialog both end in the same
 * pick function, which reports it and asks the caller to close. VoiceList loads the voices when it
 * mounts and narrows them again on each render from the query and the cloned filter.
 */
import { Mic } from 'lucide'
import { type ReactNode, useEffect, useState } from 'react'
import { foldText } from '@/base/names'
import { errorText } from '@/base/text-error'
import { listVoices, type Voice } from '@/creation/generation/voices'
import { stopVoiceSample } from '@/creation/planner/voice-samples'
import { Button } from '@/ui/kit/button'
import { createIcon } from '@/ui/kit/icon'
import { Input } from '@/ui/kit/input'
import { lazyPart } from '@/ui/kit/lazy-part'
import { Popover, PopoverContent, PopoverTrigger } from '@/ui/kit/popover'
import { useTranslate } from '@/ui/kit/use-translate'
import { VoiceSampleButton } from '../planner/voice-sample-button'
import './voice-selector.css'

/**
 * The import sits inside a function, so the dialog's code is not a static dependency of the
 * selector.
 */
const VoiceCloneDialog = lazyPart(async () => (await import('./voice-clone-dialog')).default)

const CloneIcon = createIcon(Mic, 'CloneIcon')

interface VoiceSelectorProps {
  selectedId: string | undefined
  onPick(voice: Voice): void
  open: boolean
  onOpenChange(open: boolean): void
  /** Of the samples. */
  language?: string
  /** What opens it. */
  children: ReactNode
}

/** The voices of the hosted service, each with a sample. */
export function VoiceSelector(props: VoiceSelectorProps) {
  const { selectedId, onPick, open, onOpenChange, language, children } = props
  const translate = useTranslate()
  // While this is set the popover is closed even though the caller still holds open as true, so
  // leaving the dialog without a voice brings the list back.
  const [isCloning, setCloning] = useState(false)
  // Cloning is cleared here too, because a voice from the clone dialog arrives by this path and
  // the dialog would otherwise stay mounted. The caller learns the voice before it is asked to
  // close.
  const pick = (voice: Voice) => {
    setCloning(false)
    onPick(voice)
    onOpenChange(false)
  }
  return (
    <>
      <Popover open={open && !isCloning} onOpenChange={onOpenChange}>
        <PopoverTrigger asChild>{children}</PopoverTrigger>
        <PopoverContent
          align="start"
          className="quobrix-voices"
          aria-label={translate('quickTools.fields.chooseVoice')}
        >
          <VoiceList selectedId={selectedId} language={language} onPick={pick} />
          <Button variant="ghost" onClick={() => setCloning(true)}>
            <CloneIcon />
            {translate('voiceClone.title')}
          </Button>
        </PopoverContent>
      </Popover>
      {isCloning && <VoiceCloneDialog onClose={() => setCloning(false)} onCreated={pick} />}
    </>
  )
}

function VoiceList(props: Pick<VoiceSelectorProps, 'selectedId' | 'onPick' | 'language'>) {
  const { selectedId, onPick, language } = props
  const translate = useTranslate()
  // Null means no answer yet and shows the loading text; an empty array is an answer and shows the
  // text for no voices.
  const [voices, setVoices] = useState<readonly Voice[] | null>(null)
  const [error, setError] = useState<string | null>(null)
  const [query, setQuery] = useState('')
  const [onlyCloned, setOnlyCloned] = useState(false)
  // Runs on mount and again if translate changes identity. The flag keeps an answer that comes
  // after cleanup from setting state, and the cleanup also stops a sample, so none plays on once
  // the list is gone.
  useEffect(() => {
    let isShown = true
    // The async wrapper turns an error thrown directly by listVoices into a rejection, so it
    // reaches the same handler as a failed request.
    const load = async () => listVoices()
    load().then(
      (list) => isShown && setVoices(list),
      (failure) => isShown && setError(errorText(failure as Error, translate('common.tryAgain'))),
    )
    return () => {
      isShown = false
      stopVoiceSample()
    }
  }, [translate])
  // Spaces at the ends or in a row leave empty strings after the split, which are dropped. A blank
  // query gives no words, and every() on an empty array is true, so it hides nothing.
  const words = foldText(query).split(/\s+/).filter(Boolean)
  // Each word must occur somewhere in the name or description, in any order and also inside a
  // longer word: "fem" and "ann" keep the text "anna female" but not "anna male". The result stays
  // undefined until the voices are there.
  const shown = voices?.filter((voice) => {
    const text = foldText([voice.name, describeVoice(voice)].join(' '))
    return (voice.cloned || !onlyCloned) && words.every((word) => text.includes(word))
  })
  // Empty groups are dropped, so a heading is drawn just when both kinds are present; a single
  // group keeps its name as the section's aria-label.
  const groups = [
    { label: translate('editor.create.voices.own'), list: shown?.filter(({ cloned }) => cloned) ?? [] },
    { label: translate('editor.create.voices.all'), list: shown?.filter(({ cloned }) => !cloned) ?? [] },
  ].filter(({ list }) => list.length > 0)
  return (
    <>
      <Input
        type="search"
        aria-label={translate('editor.create.voices.search')}
        placeholder={translate('editor.create.voices.search')}
        value={query}
        onChange={({ target }) => setQuery(target.value)}
      />
      {voices?.some(({ cloned }) => cloned) && (
        <Button
          variant="secondary"
          size="xs"
          aria-pressed={onlyCloned}
          onClick={() => setOnlyCloned(!onlyCloned)}
        >
          {translate('voiceClone.filter')}
        </Button>
      )}
      <div className="quobrix-voice-list">
        {error && <p role="alert">{error}</p>}
        {!voices && !error && <p role="status">{translate('editor.create.voices.loading')}</p>}
        {shown?.length === 0 && <p>{translate('editor.create.voices.none')}</p>}
        {groups.map(({ label, list }) => (
          <section key={label} aria-label={label}>
            {groups.length > 1 && <h3>{label}</h3>}
            {list.map((voice) => (
              <VoiceRow
                key={voice.id}
                voice={voice}
                language={language}
                selected={voice.id === selectedId}
                onSelect={() => onPick(voice)}
              />
            ))}
          </section>
        ))}
      </div>
    </>
  )
}

/**
 * The sample button stands beside the choosing button and not inside it, since buttons must not
 * nest; playing a sample therefore does not pick the voice.
 */
function VoiceRow(props: { voice: Voice; language?: string; selected: boolean; onSelect(): void }) {
  const { voice, language, selected, onSelect } = props
  return (
    <div className="quobrix-voice-row" data-selected={selected || undefined}>
      <button type="button" aria-pressed={selected} onClick={onSelect}>
        <span>{voice.name}</span>
        <small>{describeVoice(voice)}</small>
      </button>
      <VoiceSampleButton voice={voice} language={language} />
    </div>
  )
}

/**
 * Falls back only when the description is null or undefined; an empty one is kept. Gender "female"
 * and accent "Irish" give "female, Irish", and a missing part leaves no stray comma.
 */
function describeVoice({ description, gender, accent }: Voice): string {
  return description ?? [gender, accent].filter(Boolean).join(', ')
}
