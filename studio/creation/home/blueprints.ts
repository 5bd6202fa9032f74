/*
 * Keeps a workspace's blueprints in memory over a file, makes new blueprints out of projects, and
 * describes the run modes. Saving and deleting first wait for the list, then change it in memory,
 * then queue a write of the whole list. Writes run one after another, and a failed one undoes only
 * its own change, so that overlapping operations keep theirs.
 */
import { type PlanBlueprint, planBlueprintSchema, saveBlueprintFields } from '@quobrix/agent-core/plan/build'
import type { PlanMusic, ProjectPlan } from '@quobrix/agent-core/plan/records'
import { createLogger } from '@/base/logger'
import { isSameName } from '@/base/names'
import { createStore, type Store } from '@/base/store'
import { newReason, TextError } from '@/base/text-error'
import { translate } from '@/base/translate'
import type { CreationRequest, RunMode } from '@/conversation/records'
import { type BlueprintFile, blueprintFile } from '@/storage/workspace/workspace-lists'
import type { Blueprint, ProjectFrame } from '../records'

interface BlueprintState {
  /** The newest first. */
  blueprints: readonly Blueprint[]
  /** Once; the others wait for it. */
  loadList(): Promise<void>
  /** After others have written the list. */
  reload(): Promise<void>
  /**
   * Takes the place of any blueprint with the same name. Rejects when the list cannot be read or
   * written.
   */
  save(blueprint: Blueprint): Promise<void>
  load(id: string): Promise<Blueprint | null>
  /**
   * Does nothing, and writes nothing, for an unknown id.
   */
  delete(id: string): Promise<void>
}

const log = createLogger('Blueprints')

/** The workspace's own. The list changes at once, and back again when it cannot be written. */
export const BlueprintStore = createBlueprintStore(blueprintFile)

export function createBlueprintStore(file: BlueprintFile): Store<BlueprintState> {
  // Shared by all callers of `loadList`; while it is null, the next call reads the file.
  let loading: Promise<void> | null = null
  let lastWrite: Promise<unknown> = Promise.resolve()

  const store = createStore<BlueprintState>((set, get) => {
    const loadList = () => {
      loading ??= file.load().then(
        (list) => set({ blueprints: inOrder(list.filter(isBlueprint)) }),
        (error: unknown) => {
          // Without this, every later call would get the same rejection and the file would not be
          // tried again.
          loading = null
          throw error
        },
      )
      return loading
    }
    const write = () => {
      // Read when its turn comes, so that it carries what a failed write before it took back.
      const written = lastWrite.then(() => file.write(get().blueprints))
      // The caller still sees the failure through `written`. The queue goes on from a promise that
      // cannot reject, or one failed write would stop all that follow.
      lastWrite = written.catch(() => {})
      return written
    }
    return {
      blueprints: [],
      loadList,
      reload() {
        loading = null
        return loadList()
      },
      async save(blueprint) {
        await loadList()
        const isReplaced = ({ name }: Blueprint) => isSameName(name, blueprint.name)
        const previous = get().blueprints
        set({ blueprints: [blueprint, ...previous.filter((other) => !isReplaced(other))] })
        try {
          await write()
        } catch (error) {
          log.error('Saving a blueprint failed', blueprint.name, String(error))
          // Undone by id, as other saves may have changed the list meanwhile. If `b` replaced `a`
          // and `c` was added since, the list [c, b] becomes [c, a]. No await may come before this
          // `set`: the next queued write starts right after the failure and must read the restored
          // list.
          const kept = get().blueprints.filter(({ id }) => id !== blueprint.id)
          set({ blueprints: inOrder([...kept, ...previous.filter(isReplaced)]) })
          throw error
        }
      },
      async load(id) {
        await loadList()
        return get().blueprints.find((blueprint) => blueprint.id === id) ?? null
      },
      async delete(id) {
        const blueprint = await get().load(id)
        if (!blueprint) return
        // A function, so that after a failed write it reads the list as it is then and not as it
        // was before.
        const others = () => get().blueprints.filter((other) => other.id !== id)
        set({ blueprints: others() })
        try {
          await write()
        } catch (error) {
          log.error('Deleting a blueprint failed', blueprint.name, String(error))
          set({ blueprints: inOrder([...others(), blueprint]) })
          throw error
        }
      },
    }
  })
  return store
}

/** What a project leaves behind for the next one. Throws a sentence for the agent. */
export function buildBlueprint(from: {
  id: string
  name: string
  description?: string
  request: CreationRequest | null
  plan?: ProjectPlan
  canvas: ProjectFrame
  at: number
}): Blueprint {
  const { id, request, canvas, at } = from
  const name = saveBlueprintFields.name.safeParse(from.name)
  if (!name.success) throw new TextError(newReason('errors.blueprintName'))
  const description = saveBlueprintFields.description.safeParse(from.description)
  if (!description.success) throw new TextError(newReason('errors.blueprintText'))
  const plan = from.plan && outlineOf(from.plan)
  // Either one is enough: a project without a plan can still pass on its request, and the other
  // way round.
  if (!plan && !request) {
    throw new TextError(newReason('errors.blueprintNothing'))
  }
  // The three canvas fields are picked out because callers may pass a project's whole metadata.
  return {
    id,
    name: name.data,
    request,
    at,
    source: 'project',
    ...(description.data && { description: description.data }),
    ...(plan && { plan }),
    canvas: { width: canvas.width, height: canvas.height, fps: canvas.fps },
  }
}

/** Without what belongs to the one video: how far its scenes are built, and its own material. */
function outlineOf({ brief, scenes, voice, music }: ProjectPlan): PlanBlueprint {
  // The ids, build states and markers of the scenes are dropped along with their asset ids; the
  // schema then decides whether the rest can stand as an outline.
  const outline = planBlueprintSchema.safeParse({
    brief,
    scenes: scenes.map(({ id: _id, build: _build, markerId: _marker, visual, ...scene }) => {
      const { assetIds: _assets, ...kept } = visual
      return { ...scene, visual: kept }
    }),
    voice,
    music: music && withoutAsset(music),
  })
  if (!outline.success) throw new TextError(newReason('errors.blueprintScenes'))
  return outline.data
}

function withoutAsset({ assetId: _asset, ...music }: PlanMusic): PlanMusic {
  return music
}

/** In the order in which they are offered. */
export const RUN_MODES: readonly RunMode[] = ['ask', 'plan', 'auto']

/** How far the agent goes without asking; Full access only changes what `auto` may do. */
export function runModeInfo(mode: RunMode, fullAccess = false): { label: string; description: string } {
  // The label stays that of the mode: `auto` with full access pairs `runMode.auto` with
  // `runMode.autoFullAccessDescription`.
  const description = mode === 'auto' && fullAccess ? 'autoFullAccess' : mode
  return {
    label: translate(`runMode.${mode}`),
    description: translate(`runMode.${description}Description`),
  }
}

/**
 * Checks only the fields that the list itself relies on. Stored entries that fail are left out
 * when loading, and so out of the next write as well.
 */
function isBlueprint(value: unknown): value is Blueprint {
  const { id, name, at } = (value ?? {}) as Partial<Blueprint>
  return typeof id === 'string' && typeof name === 'string' && typeof at === 'number'
}

function inOrder(blueprints: readonly Blueprint[]): Blueprint[] {
  return blueprints.toSorted((a, b) => b.at - a.at)
}
