/*
 * Lets the person choose how far a style change reaches, from all captions down to one word, and
 * shows the tabs that make it. The scope is worked out first, from the wish in
 * CaptionSelectionStore and the current selection; the captions, the tabs on offer and the look
 * shown as current follow from it. Edits of whole captions go by caption ids, while a line or a
 * word is changed through its phrase. Templates loads fonts before it writes anything.
 */
import { useMemo, useState } from 'react'
import { useStore } from '@/base/use-store'
import { HistoryStore } from '@/document/core/history'
import { ItemsStore } from '@/document/core/items-store'
import type { CaptionItem, CaptionPresentation, TimelineItem } from '@/document/records'
import { isTranscriptCaption } from '@/text/captions/caption-items'
import type { CaptionLines } from '@/text/captions/caption-looks'
import { releaseCaptionLooks, updateCaptionWords } from '@/text/captions/commands'
import { mergeCuePresentation } from '@/text/captions/presentation'
import { captionLookOf, resolveCaptionRecipe } from '@/text/captions/recipes'
import { loadFonts } from '@/text/fonts/loading'
import { Segmented } from '@/ui/kit/segmented'
import { useTranslate } from '@/ui/kit/use-translate'
import { ChoiceRow } from '../inspector/choice-rows'
import { cancelPreview } from '../inspector/property-edits'
import { TranscriptionWorkStore } from '../speech/transcription-work'
import { changeLook, commitPhraseEdit, previewCueEdit, previewLook, replaceLook } from './caption-edits'
import { allCaptions, type CaptionPhrase, type PhraseWord } from './caption-phrases'
import { CaptionSelectionStore, type StylingScope } from './caption-selection'
import { CaptionStyleGallery } from './caption-style-gallery'
import { CaptionStylePanel } from './caption-style-panel'
import { CodeLooks } from './code-looks'
import { LineEditor } from './line-editor'
import { TransitionsTab } from './transitions-tab'
import { WordEditor } from './word-editor'

type Tab = 'templates' | 'customize' | 'transitions'

interface StyleTabsProps {
  phrases: readonly CaptionPhrase[]
  /** The captions of these lines. */
  shownIds: readonly string[]
}

/** What captions, a line or a word look like and how they come in. */
export function StyleTabs({ phrases, shownIds }: StyleTabsProps) {
  const translate = useTranslate()
  const [chosenTab, setTab] = useState<Tab>('templates')
  const selected = useStore(CaptionSelectionStore, (state) => state.selected)
  const wantedScope = useStore(CaptionSelectionStore, (state) => state.styling)
  // Without a matching selection the index is -1, which makes phrase undefined; the line number
  // below is read only where a phrase exists.
  const index = phrases.findIndex(
    ({ caption, cue }) => caption.id === selected?.captionId && cue.id === selected.cueId,
  )
  const phrase = phrases[index]
  const word = phrase?.words.find(({ id }) => id === selected?.wordId)
  const scope = possibleScope(wantedScope, phrase, word)
  const captions = useStyledCaptions(scope, shownIds)
  // The list keeps its identity while the captions stay the same, so the lines worked out from it
  // in Templates are not rebuilt at each render.
  const captionIds = useMemo(() => captions.map(({ id }) => id), [captions])

  const tabs: Tab[] =
    scope === 'word' ? ['customize', 'transitions'] : ['templates', 'customize', 'transitions']
  // The chosen tab stays in state even when the scope does not offer it. Someone on the templates
  // who picks a word sees customize, and gets the templates back on returning to a wider scope.
  const tab = tabs.includes(chosenTab) ? chosenTab : 'customize'
  // One caption stands for all that are styled: the selected line's own, or the first in scope. It
  // is undefined when the scope holds no captions.
  const styled = phrase && scope !== 'all' ? phrase.caption : captions[0]
  const scopes: StylingScope[] = [
    'all',
    'track',
    'clip',
    ...(phrase ? ['line' as const] : []),
    ...(word ? ['word' as const] : []),
  ]
  return (
    <>
      <ChoiceRow
        label={translate('captionEditor.applyTo')}
        value={scope}
        options={scopes.map((value) => [value, translate(`captionEditor.scopes.${value}`)])}
        onChange={(styling) => CaptionSelectionStore.setState({ styling })}
      />
      <Segmented
        label={translate('captionEditor.views.style')}
        value={tab}
        options={tabs.map((value) => [value, translate(`captionEditor.tabs.${value}`)])}
        onChange={(next) => setTab(next)}
      />
      {tab === 'templates' && (
        <Templates
          captionIds={captionIds}
          look={styled?.captionPresentation}
          line={scope === 'line' ? phrase : undefined}
        />
      )}
      {tab === 'customize' &&
        (scope === 'word' && phrase && word ? (
          <WordEditor phrase={phrase} word={word} />
        ) : scope === 'line' && phrase ? (
          <LineEditor phrase={phrase} number={index + 1} />
        ) : (
          <CaptionStylePanel
            captionIds={captionIds}
            presentation={styled && captionLookOf(styled)}
            onTry={(patch) => (patch ? previewLook(captionIds, patch) : cancelPreview(captionIds))}
            onChange={(patch) => changeLook(captionIds, patch)}
            onGenerate={() => hearAgain(captions)}
          />
        ))}
      {tab === 'transitions' && styled && (
        <Transitions
          scope={scope}
          captionIds={captionIds}
          look={captionLookOf(styled)}
          phrase={phrase}
          word={word}
        />
      )}
    </>
  )
}

/** A line or word that is no longer selected leaves its captions. */
function possibleScope(wanted: StylingScope, phrase?: CaptionPhrase, word?: PhraseWord): StylingScope {
  // The wish in the store is left as it is, so a wanted word scope applies again once a word is
  // selected. Until then a word falls back to its line, and to the clip without a line.
  if (wanted === 'word' && !word) return phrase ? 'line' : 'clip'
  return wanted === 'line' && !phrase ? 'clip' : wanted
}

function useStyledCaptions(scope: StylingScope, shownIds: readonly string[]): readonly CaptionItem[] {
  const items = useStore(ItemsStore, (state) => state.items)
  return useMemo(() => {
    const captions = allCaptions(items)
    // Track widens the shown captions to all that share a track with one of them. Clip, line and
    // word keep to the shown ones.
    const ids = new Set(shownIds)
    const shown = captions.filter(({ id }) => ids.has(id))
    if (scope === 'all') return captions
    if (scope !== 'track') return shown
    const trackIds = new Set(shown.map(({ trackId }) => trackId))
    return captions.filter(({ trackId }) => trackIds.has(trackId))
  }, [items, scope, shownIds])
}

interface TemplatesProps {
  captionIds: readonly string[]
  look: CaptionPresentation | undefined
  /** Takes the look alone. */
  line: CaptionPhrase | undefined
}

function Templates({ captionIds, look, line }: TemplatesProps) {
  // The recipe whose fonts are being loaded, or null.
  const [applyingId, setApplyingId] = useState<string | null>(null)
  const itemById = useStore(ItemsStore, (state) => state.itemById)
  // A single line names just its own cue; otherwise every cue of the transcript captions counts.
  const lines = useMemo(
    () => (line ? [{ captionId: line.caption.id, cueIds: [line.cue.id] }] : allLinesOf(captionIds, itemById)),
    [line, captionIds, itemById],
  )
  const apply = async (chosen: CaptionPresentation) => {
    setApplyingId(chosen.recipeId)
    // A recipe that cannot be resolved has no word styles, and styles without a font family drop
    // out, so the list of fonts may be empty.
    const styles = Object.values(resolveCaptionRecipe(chosen)?.wordStyles ?? {})
    // Otherwise the captions would be seen in another typeface first.
    await loadFonts([...new Set(styles.flatMap(({ fontFamily }) => fontFamily ?? []))])
    setApplyingId(null)
    // Both changes belong to one history group: the graphics are released, then the look is
    // written.
    HistoryStore.getState().group({ type: 'STYLE_CAPTIONS' }, () => {
      // A graphic that draws the lines would hide the new look.
      releaseCaptionLooks(lines)
      // A line stores the recipe id alone, whereas whole captions take over the chosen
      // presentation with all its settings.
      const patch = { recipeId: chosen.recipeId }
      if (line) commitPhraseEdit(line, { type: 'presentation', patch })
      else replaceLook(captionIds, chosen)
    })
  }
  // A line without a recipe of its own marks the one of its caption as current.
  return (
    <CaptionStyleGallery
      currentId={line?.cue.presentation?.recipeId ?? look?.recipeId}
      applyingId={applyingId}
      hasSavedStyles={!line}
      codeLooks={lines.length > 0 && <CodeLooks lines={lines} />}
      onApply={apply}
    />
  )
}

/** Only captions of a transcript can be drawn by a graphic. */
function allLinesOf(
  captionIds: readonly string[],
  itemById: ReadonlyMap<string, TimelineItem>,
): CaptionLines[] {
  // Captions without cues are left out. If none remain, the gallery gets no code looks.
  return captionIds.flatMap((captionId) => {
    const caption = itemById.get(captionId)
    const cueIds = isTranscriptCaption(caption) ? caption.transcript.cues.map(({ id }) => id) : []
    return cueIds.length > 0 ? [{ captionId, cueIds }] : []
  })
}

interface TransitionsProps {
  scope: StylingScope
  captionIds: readonly string[]
  look: CaptionPresentation
  phrase: CaptionPhrase | undefined
  word: PhraseWord | undefined
}

/** Gives the transition to what the scope names. */
function Transitions({ scope, captionIds, look, phrase, word }: TransitionsProps) {
  // For the wider scopes this stays undefined even while a phrase is selected, which sends the
  // edits to all captions in scope.
  const line = scope === 'line' || scope === 'word' ? phrase : undefined
  const shown = mergeCuePresentation(look, line?.cue.presentation)
  // The patch carries the motion as one object, so the line's own settings are spread in first:
  // with a caption motion of fade, a change of the word motion to pop gives both. The merged look
  // is not used here, as that would copy the caption's settings into the line.
  const lineEdit = (motion: CaptionPresentation['motion']) =>
    ({
      type: 'presentation',
      patch: { motion: { ...line?.cue.presentation?.motion, ...motion } },
    }) as const
  const change = (motion: CaptionPresentation['motion']) => {
    if (line) commitPhraseEdit(line, lineEdit(motion))
    else changeLook(captionIds, { motion })
  }
  const choose = (id: string) => {
    // A word keeps its motion on itself. For the other scopes the choice becomes the caption part
    // of the motion.
    if (scope === 'word' && line && word) {
      updateCaptionWords([{ ...word, itemId: line.caption.id }], { motion: id })
    } else change({ caption: id })
  }
  return (
    <TransitionsTab
      scope={scope}
      look={shown}
      motion={shown.motion ?? {}}
      word={scope === 'word' && word ? word : null}
      onChoose={choose}
      onTrySpeed={(motion) =>
        line
          ? previewCueEdit(line.caption.id, line.cue.id, lineEdit(motion))
          : previewLook(captionIds, { motion })
      }
      onChangeSpeed={change}
    />
  )
}

function hearAgain(captions: readonly CaptionItem[]): void {
  // Captions that name no clip are skipped, and with no clip at all nothing opens.
  const clipIds = captions.flatMap(({ source }) => source.clipId ?? [])
  if (clipIds.length > 0) TranscriptionWorkStore.getState().open({ clipIds })
}
