/*
 * Shows the captions of the selection or of the whole project and lets the user switch between
 * editing words and styling them. The panel picks the caption items, and the editor turns them
 * into phrases, which the search, the list and the style tabs share. The chosen view and the ids
 * on show are kept in CaptionSelectionStore, where code outside this tree can reach them. With no
 * phrases, the editor gives way to a notice that offers to transcribe the clips or write a title.
 */
import './caption-editor.css'
import { useEffect, useMemo, useState } from 'react'
import { onlyOf } from '@/base/list-entries'
import { useStore } from '@/base/use-store'
import { ItemsStore } from '@/document/core/items-store'
import { SelectionStore } from '@/document/core/selection-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import type { CaptionItem, TimelineItem } from '@/document/records'
import { soundingSpeechClips } from '@/text/captions/caption-items'
import { Button } from '@/ui/kit/button'
import { Segmented } from '@/ui/kit/segmented'
import { useTranslate } from '@/ui/kit/use-translate'
import { EditorLayoutStore } from '@/ui/shell/editor/layout-store'
import { SwitchRow } from '../inspector/choice-rows'
import { PropertySection } from '../inspector/property-rows'
import { TranscriptionWorkStore } from '../speech/transcription-work'
import { changeLook, type LookPatch } from './caption-edits'
import { allCaptions, buildPhrases, captionsOfSelection } from './caption-phrases'
import { CaptionSearch } from './caption-search'
import { CaptionSelectionStore } from './caption-selection'
import { PhraseList } from './phrase-list'
import { StyleTabs } from './style-tabs'

const SCOPES = { selection: 'transcript.scopeSelection', project: 'transcript.scopeProject' } as const
type Scope = keyof typeof SCOPES
const VIEWS = ['words', 'style'] as const

/** The captions of the selected clips, or of the whole project. */
export function CaptionPanel() {
  const translate = useTranslate()
  // Local state, so the scope returns to the selection when the panel is mounted again, while the
  // chosen view is kept in a store.
  const [scope, setScope] = useState<Scope>('selection')
  const items = useStore(ItemsStore, (state) => state.items)
  // Computed in either scope, because a hook may not be called conditionally.
  const selected = useSelectedCaptions()
  // Keeps the same array until one of its inputs changes. The phrases, the ids and the effect in
  // the editor all depend on its identity.
  const captions = useMemo(
    () => (scope === 'project' ? allCaptions(items) : selected),
    [scope, items, selected],
  )
  return (
    <div className="quobrix-caption-panel">
      <Segmented
        label={translate('transcript.scopeLabel')}
        value={scope}
        options={(Object.keys(SCOPES) as Scope[]).map((value) => [value, translate(SCOPES[value])])}
        onChange={(next) => setScope(next)}
      />
      <CaptionEditor captions={captions} scope={scope} />
    </div>
  )
}

/** Words and look of captions. */
export function CaptionEditor({
  captions,
  scope = 'selection',
}: {
  captions: readonly CaptionItem[]
  scope?: Scope
}) {
  const translate = useTranslate()
  const fps = useStore(useTimelineStore, (state) => state.fps)
  const view = useStore(CaptionSelectionStore, (state) => state.view)
  const phrases = useMemo(() => captions.flatMap((caption) => buildPhrases(caption, fps)), [captions, fps])
  const captionIds = useMemo(() => captions.map(({ id }) => id), [captions])
  // Publishes which captions are on show. The cleanup empties the list on unmount and before a new
  // list is set, so ids from an earlier selection do not linger.
  useEffect(() => {
    CaptionSelectionStore.setState({ shownIds: captionIds })
    return () => CaptionSelectionStore.setState({ shownIds: [] })
  }, [captionIds])
  // Asks for phrases, not captions, so caption items that yield no phrase end up here too. It has
  // to stay below the hooks, which must run on every render.
  if (phrases.length === 0) return <NoCaptions scope={scope} />
  return (
    <div className="quobrix-caption-editor">
      <Segmented
        label={translate('captionEditor.view')}
        value={view}
        options={VIEWS.map((value) => [value, translate(`captionEditor.views.${value}`)])}
        onChange={(next) => CaptionSelectionStore.setState({ view: next })}
      />
      {view === 'words' ? (
        <>
          <CaptionSearch phrases={phrases} />
          <CleanupSection captions={captions} />
          <PhraseList phrases={phrases} fps={fps} />
        </>
      ) : (
        <StyleTabs phrases={phrases} shownIds={captionIds} />
      )}
    </div>
  )
}

/**
 * Follows both the items and the selection, since an edit can change the captions of clips that
 * stay selected.
 */
function useSelectedCaptions(): readonly CaptionItem[] {
  const items = useStore(ItemsStore, (state) => state.items)
  const selectedIds = useStore(SelectionStore, (state) => state.selectedItemIds)
  return useMemo(() => captionsOfSelection(items, selectedIds), [items, selectedIds])
}

/** What to do where there is nothing to show. */
function NoCaptions({ scope }: { scope: Scope }) {
  const translate = useTranslate()
  const { items, itemById } = useStore(ItemsStore, (state) => state)
  const selectedIds = useStore(SelectionStore, (state) => state.selectedItemIds)
  const isOfProject = scope === 'project'
  // Selected ids that have no item any more are left out.
  const clips = spokenClips(isOfProject ? items : selectedIds.flatMap((id) => itemById.get(id) ?? []))
  const only = onlyOf(clips)
  return (
    <div className="quobrix-caption-empty" role="status">
      {only && !isOfProject && <b>{only.label}</b>}
      <p>
        {isOfProject
          ? translate('captionEditor.noneInProject')
          : clips.length > 0
            ? translate('captionEditor.noCaptions', { count: clips.length })
            : translate('captionEditor.nothingSelected')}
      </p>
      {clips.length > 0 && (
        <Button
          variant="secondary"
          size="sm"
          onClick={() => TranscriptionWorkStore.getState().open({ clipIds: clips.map(({ id }) => id) })}
        >
          {translate('transcript.generate')}
        </Button>
      )}
      <Button variant="ghost" size="sm" onClick={() => EditorLayoutStore.getState().showPanelTab('text')}>
        {translate('captionEditor.writeTitle')}
      </Button>
    </div>
  )
}

/** Of linked ones the picture alone. */
function spokenClips(items: readonly TimelineItem[]): TimelineItem[] {
  const clips = soundingSpeechClips(items)
  // A video and its linked sound hold the same speech and would be counted and transcribed twice.
  // If both are in group g, the set holds g and the sound is dropped; a sound whose video is not
  // among the clips stays. The set may also hold false or undefined, which do no harm because only
  // real group ids are looked up.
  const pictured = new Set(clips.map(({ type, linkedGroupId }) => type === 'video' && linkedGroupId))
  return clips.filter(
    ({ type, linkedGroupId }) => type === 'video' || !linkedGroupId || !pictured.has(linkedGroupId),
  )
}

/** Takes away what a transcript brings along, and puts it back. */
function CleanupSection({ captions }: { captions: readonly CaptionItem[] }) {
  const translate = useTranslate()
  // The switches show the state of the first caption but write to all of them. Where captions
  // differ, one press gives them the same value.
  const look = captions[0]?.captionPresentation
  const change = (patch: LookPatch) =>
    changeLook(
      captions.map(({ id }) => id),
      patch,
    )
  // Three of the switches are worded as removals, so on means hidden or false in the look. A
  // setting that is absent reads as off for those, but as on for fillGaps.
  return (
    <PropertySection title={translate('captionEditor.cleanup')} defaultOpen={false}>
      <SwitchRow
        label={translate('captionEditor.removePunctuation')}
        checked={look?.punctuation === 'hide'}
        onChange={(isOn) => change({ punctuation: isOn ? 'hide' : 'source' })}
      />
      <SwitchRow
        label={translate('captionEditor.removeEmphasis')}
        checked={look?.keywordHighlights === false}
        onChange={(isOn) => change({ keywordHighlights: !isOn })}
      />
      <SwitchRow
        label={translate('captionEditor.fillGaps')}
        checked={look?.fillGaps !== false}
        onChange={(isOn) => change({ fillGaps: isOn })}
      />
      <SwitchRow
        label={translate('captionEditor.removeEmojis')}
        checked={look?.emoji?.visible === false}
        onChange={(isOn) => change({ emoji: { visible: !isOn } })}
      />
    </PropertySection>
  )
}
