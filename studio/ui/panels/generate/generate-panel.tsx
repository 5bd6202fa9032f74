/*
 * Shows the side panel for generating media: tabs for the modes, a toggle for the presenter form,
 * and below them the current mode's form and results. Without a hosted account it offers just the
 * speech made on the device. Catalogue, drafts and jobs live in GenerationStore; the panel loads
 * them when it mounts and reads them through subscriptions. Generating goes through the hand
 * command run, which holds the busy and error state, and once the task is over the panel is
 * brought to the front again.
 */
import './generate-panel.css'
import { UserRound } from 'lucide'
import { useEffect, useMemo, useState } from 'react'
import { useStore } from '@/base/use-store'
import { generateDraft, loadCatalogue } from '@/creation/generation/generation-controller'
import { refreshGenerationHistory } from '@/creation/generation/generation-jobs'
import { draftModel, GenerationStore } from '@/creation/generation/generation-store'
import { GENERATION_MODES, type GenerationJob, type GenerationMode } from '@/creation/generation/records'
import { TaskListStore } from '@/creation/generation/task-list'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { hostedAccount } from '@/storage/session'
import { Button, IconButton } from '@/ui/kit/button'
import { createIcon } from '@/ui/kit/icon'
import { isWriting } from '@/ui/kit/is-writing'
import { lazyPart } from '@/ui/kit/lazy-part'
import { useTranslate } from '@/ui/kit/use-translate'
import { EditorLayoutStore } from '@/ui/shell/editor/layout-store'
import { openSpeechDialog } from '../speech/speech-dialog'
import { GenerateForm, ModelCatalogStatus } from './generate-form'
import { GenerationResults } from './generation-results'
import { useHandCommandRun } from './hand-command'

/**
 * The avatar form is imported on demand, so its code is not part of what this panel loads at the
 * start.
 */
const AvatarForm = lazyPart(async () => (await import('./avatar-form')).default)

const PresenterIcon = createIcon(UserRound, 'PresenterIcon')

const MOST_RECENT_PROMPTS = 8

/** Makes media with the hosted models, from nothing or from files. */
export function GeneratePanel() {
  const translate = useTranslate()
  // Returning here keeps HostedModels from mounting, and with it the requests for catalogue and
  // history, which would need the account.
  if (!hostedAccount()) {
    return (
      <div className="quobrix-generate-status" role="status">
        <p>{translate('quickTools.needsService')}</p>
        <DeviceSpeechButton />
      </div>
    )
  }
  return <HostedModels />
}

function HostedModels() {
  const translate = useTranslate()
  const [isAvatar, setAvatar] = useState(false)
  const mode = useStore(GenerationStore, (state) => state.mode)
  const { setMode } = GenerationStore.getState()
  useEffect(() => {
    void loadCatalogue()
    void refreshGenerationHistory()
  }, [])
  // A task for the panel may come while the presenters are shown.
  useEffect(
    () =>
      GenerationStore.subscribe(({ drafts }, previous) => {
        // Compares by identity, so it relies on the store putting a new `drafts` object in place
        // for each change. A mere switch of mode or a job update leaves the presenters open.
        if (drafts !== previous.drafts) setAvatar(false)
      }),
    [],
  )
  // While the presenters are shown the tabs get `null`, so none appears selected. The key makes
  // React mount a new ModeView for each mode, so an error message from one mode does not linger in
  // the next.
  return (
    <div className="quobrix-generate">
      <header>
        <GenerateModeTabs
          mode={isAvatar ? null : mode}
          onChange={(next) => {
            // Needed on its own: pressing the tab of the mode that is already set changes nothing
            // in the store, yet must still lead back from the presenters.
            setAvatar(false)
            setMode(next)
          }}
        />
        <IconButton
          icon={PresenterIcon}
          size="icon-sm"
          label={translate('editor.create.avatar.title')}
          aria-pressed={isAvatar}
          onClick={() => setAvatar(!isAvatar)}
        />
      </header>
      {isAvatar ? <AvatarForm /> : <ModeView key={mode} mode={mode} />}
    </div>
  )
}

function GenerateModeTabs(props: { mode: GenerationMode | null; onChange(mode: GenerationMode): void }) {
  const translate = useTranslate()
  return (
    <div className="quobrix-segmented" role="tablist" aria-label={translate('editor.generate.generate')}>
      {GENERATION_MODES.map((mode) => (
        <button
          key={mode}
          type="button"
          role="tab"
          className="quobrix-segmented-item"
          data-state={mode === props.mode ? 'active' : 'inactive'}
          aria-selected={mode === props.mode}
          onClick={() => props.onChange(mode)}
        >
          {translate(`editor.generate.modes.${mode}`)}
        </button>
      ))}
    </div>
  )
}

function ModeView({ mode }: { mode: GenerationMode }) {
  const catalog = useStore(GenerationStore, (state) => state.catalog)
  const draft = useStore(GenerationStore, (state) => state.drafts[mode])
  const allJobs = useStore(GenerationStore, (state) => state.jobs)
  const run = useHandCommandRun()
  // A plain call and not a hook, so it causes no render itself. The subscriptions to catalogue and
  // drafts above are what bring a new choice of model onto the screen.
  const model = draftModel(mode)
  const jobs = useMemo(() => allJobs.filter(({ modality }) => modality === mode), [allJobs, mode])
  // Returns no receipt, so the run records none for the agent. An error from `generateDraft` is
  // left to the run, which turns it into the message under the form.
  const generate = () =>
    run.run(async () => {
      const taskKey = await generateDraft(mode)
      if (taskKey) trackCreateTabTask(taskKey)
      return undefined
    })
  return (
    <>
      <ModelCatalogStatus model={model} />
      {model && (
        <GenerateForm
          mode={mode}
          model={model}
          draft={draft}
          run={run}
          models={catalog.filter(({ modality }) => modality === mode)}
          recentPrompts={recentPrompts(jobs)}
          onGenerate={() => void generate()}
        />
      )}
      {mode === 'voice' && <DeviceSpeechButton />}
      <GenerationResults jobs={jobs} />
    </>
  )
}

/** A voice needs no service. */
function DeviceSpeechButton() {
  const translate = useTranslate()
  return (
    <Button variant="secondary" size="sm" onClick={() => openSpeechDialog()}>
      {translate('localSpeech.onDevice')}
    </Button>
  )
}

/**
 * A Set keeps the first place of each prompt, so with the newest job first a repeated prompt
 * counts by its latest use. Jobs with prompts 'Pier', '', 'Storm', 'Pier' give 'Pier', 'Storm'.
 * The cut to eight comes last, so duplicates and empty prompts take up no places.
 */
function recentPrompts(jobs: readonly GenerationJob[]): string[] {
  const prompts = new Set(jobs.map(({ prompt }) => prompt).filter(Boolean))
  return [...prompts].slice(0, MOST_RECENT_PROMPTS)
}

/** Shows the panel with the results once this work has ended, unless the person is typing or in another project. */
function trackCreateTabTask(taskKey: string): void {
  // The subscription ends itself at the first change that finds the task no longer active. `end`
  // is assigned when `subscribe` returns, so the listener must not be called during that call.
  const end = TaskListStore.subscribe(({ tasks }) => {
    const task = tasks.find(({ key }) => key === taskKey)
    // A task that has vanished from the list counts as ended too; otherwise the listener would
    // stay subscribed for good.
    if (task?.status === 'active') return
    end()
    // Anything but a cancellation counts, so a task that failed also brings the panel back.
    const hasResult = task !== undefined && task.status !== 'cancelled'
    const isHere = task?.projectId === MediaLibraryStore.getState().currentProjectId
    if (hasResult && isHere && !isWriting()) EditorLayoutStore.getState().showPanelTab('create')
  })
}
