/*
 * Holds the model catalogue, one draft per mode and the list of jobs, with the functions that edit
 * a draft. Those functions read the state, work out new settings or files and write them back
 * through patchDraft; draftModel decides whose inputs they go by. Attached files carry object
 * URLs, so code that takes references out of a draft has to revoke them. Job changes go through
 * replaceJobs, which also hands the list to keepJobs. When the session moves to another account,
 * the URLs are revoked and the state starts again empty.
 */
import { newId } from '@/base/ids'
import { createStore } from '@/base/store'
import { assertDrawableFile } from '@/storage/intake/svg-uses'
import { currentAccount, subscribeSession } from '@/storage/session'
import { keepJobs } from './job-memory'
import {
  GENERATION_MODES,
  type GenerationDraft,
  type GenerationJob,
  type GenerationMode,
  type GenerationModel,
  type SettingValue,
} from './records'

interface GenerationState {
  catalog: readonly GenerationModel[]
  catalogStatus: 'idle' | 'loading' | 'ready' | 'error'
  catalogError: string | null
  mode: GenerationMode
  drafts: Readonly<Record<GenerationMode, GenerationDraft>>
  /** Newest first. */
  jobs: readonly GenerationJob[]
  patchDraft(mode: GenerationMode, changes: Partial<GenerationDraft>): void
  setMode(mode: GenerationMode): void
  replaceJobs(jobs: readonly GenerationJob[]): void
  /** Changes the job of that id, or adds it. */
  upsertJob(job: GenerationJob): void
}

/**
 * The modes all start from this one object, so an edit must copy it, as patchDraft does; changing
 * it in place would show in every mode.
 */
const EMPTY_DRAFT: GenerationDraft = { modelId: null, prompt: '', params: {}, references: {} }

const emptyState = () => ({
  catalog: [],
  catalogStatus: 'idle' as const,
  catalogError: null,
  mode: 'image' as const,
  drafts: Object.fromEntries(
    GENERATION_MODES.map((mode) => [mode, EMPTY_DRAFT]),
  ) as GenerationState['drafts'],
  jobs: [],
})

/** What the account makes with the hosted models; drafts stay as long as the page. */
export const GenerationStore = createStore<GenerationState>((set, get) => ({
  ...emptyState(),
  // Merges one level deep: `params` or `references` given here replace the earlier ones whole, so
  // callers pass the complete object.
  patchDraft(mode, changes) {
    const { drafts } = get()
    set({ drafts: { ...drafts, [mode]: { ...drafts[mode], ...changes } } })
  },
  setMode: (mode) => set({ mode }),
  replaceJobs(jobs) {
    set({ jobs })
    keepJobs(jobs)
  },
  // A known job keeps its place and a new one goes to the front, which keeps the order newest
  // first.
  upsertJob(job) {
    const { jobs, replaceJobs } = get()
    const isKnown = jobs.some(({ id }) => id === job.id)
    replaceJobs(isKnown ? jobs.map((known) => (known.id === job.id ? job : known)) : [job, ...jobs])
  },
}))

export function findJob(jobId: string): GenerationJob | undefined {
  return GenerationStore.getState().jobs.find(({ id }) => id === jobId)
}

/** That of the draft; the first of its mode until the person chooses. */
export function draftModel(mode: GenerationMode): GenerationModel | undefined {
  const { catalog, drafts } = GenerationStore.getState()
  const ofMode = catalog.filter(({ modality }) => modality === mode)
  // A chosen id that the catalogue lacks in this mode counts as no choice. The last step returns
  // an unavailable model rather than none; undefined means that the mode has no models.
  return ofMode.find(({ id }) => id === drafts[mode].modelId) ?? ofMode.find(isAvailable) ?? ofMode[0]
}

export function isAvailable({ unavailableReason }: GenerationModel): boolean {
  return unavailableReason === undefined
}

/** Settings and files that the other model lacks go; the prompt stays. */
export function selectDraftModel(mode: GenerationMode, modelId: string): void {
  const { catalog, drafts, patchDraft } = GenerationStore.getState()
  const model = catalog.find(({ id }) => id === modelId)
  if (!model) return
  const { references, params } = drafts[mode]
  // Compared with the model in effect, not the stored id: explicitly choosing the one that already
  // stood in by default keeps its settings.
  const isSame = draftModel(mode)?.id === modelId
  // An input's files stay or go together: with a `max` of 2, three files are all dropped, not cut
  // to two. Dropped ones lose their previews here, while their URLs are still at hand.
  const kept = Object.entries(references).filter(([key, files]) => {
    const input = model.inputs.find((known) => known.key === key)
    const fits = input !== undefined && files.every(({ file }) => isOfKind(file, input.kind))
    if (!fits || files.length > input.max) revokePreviews(files)
    return fits && files.length <= input.max
  })
  patchDraft(mode, { modelId, params: isSame ? params : {}, references: Object.fromEntries(kept) })
}

/** Without a value the model's own holds. */
export function setDraftParam(mode: GenerationMode, key: string, value: SettingValue | undefined): void {
  const { drafts, patchDraft } = GenerationStore.getState()
  // Taking the key out, rather than storing undefined, leaves no entry for a setting without a
  // value.
  const { [key]: _earlier, ...others } = drafts[mode].params
  patchDraft(mode, { params: value === undefined ? others : { ...others, [key]: value } })
}

/**
 * The number of files that fit; `mediaId` names the asset that a single one came from. Rejects for a drawing that would hold
 * the page.
 */
export async function addGenerationReferences(
  mode: GenerationMode,
  inputKey: string,
  files: readonly File[],
  mediaId?: string,
): Promise<number> {
  // One rejected file stops the whole call before anything is added. The draft is read after this
  // wait, so edits made meanwhile are not overwritten.
  await Promise.all(files.map(assertDrawableFile))
  const input = draftModel(mode)?.inputs.find(({ key }) => key === inputKey)
  if (!input) return 0
  const { drafts, patchDraft } = GenerationStore.getState()
  const { references } = drafts[mode]
  const earlier = references[inputKey] ?? []
  // With a `max` of 4 and 3 files held, 1 more fits. The floor of 0 matters when more are held
  // than the model takes, since a negative end would make slice count from the back.
  const room = Math.max(0, input.max - earlier.length)
  // Kind is checked before the cut, so a file of the wrong kind takes up no room.
  const added = files.filter((file) => isOfKind(file, input.kind)).slice(0, room)
  if (added.length === 0) return 0
  const made = added.map((file) => ({
    id: newId(),
    file,
    previewUrl: URL.createObjectURL(file),
    ...(mediaId && added.length === 1 && { mediaId }),
  }))
  patchDraft(mode, { references: { ...references, [inputKey]: [...earlier, ...made] } })
  return added.length
}

export function removeGenerationReference(mode: GenerationMode, inputKey: string, referenceId: string): void {
  const { drafts, patchDraft } = GenerationStore.getState()
  const { [inputKey]: files = [], ...others } = drafts[mode].references
  revokePreviews(files.filter(({ id }) => id === referenceId))
  const kept = files.filter(({ id }) => id !== referenceId)
  if (kept.length > 0) {
    patchDraft(mode, { references: { ...others, [inputKey]: kept } })
    return
  }
  // The input has just lost its last file, so the inputs that require it lose theirs too. Without
  // a model the set is empty and the other inputs stay.
  const dependent = new Set(
    draftModel(mode)
      ?.inputs.filter(({ requires }) => requires === inputKey)
      .map(({ key }) => key),
  )
  for (const key of dependent) revokePreviews(others[key] ?? [])
  const references = Object.fromEntries(Object.entries(others).filter(([key]) => !dependent.has(key)))
  patchDraft(mode, { references })
}

export function clearDraftReferences(mode: GenerationMode): void {
  const { drafts, patchDraft } = GenerationStore.getState()
  revokePreviews(Object.values(drafts[mode].references).flat())
  patchDraft(mode, { references: {} })
}

function revokePreviews(files: readonly { previewUrl: string }[]): void {
  for (const { previewUrl } of files) URL.revokeObjectURL(previewUrl)
}

function isOfKind({ type }: File, kind: string): boolean {
  return type.startsWith(`${kind}/`)
}

let owner = currentAccount()?.key
subscribeSession(() => {
  const key = currentAccount()?.key
  if (key === owner) return
  owner = key
  // Must come before the reset, which discards the drafts and with them the preview URLs still to
  // be revoked.
  for (const mode of GENERATION_MODES) clearDraftReferences(mode)
  GenerationStore.setState(emptyState())
})
