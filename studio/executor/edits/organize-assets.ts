/*
 * Plans changes either to the media library's folders, labels and tags or to the project's plan,
 * but not to both in one call. The operations are sorted by kind first, and each route then works
 * out the complete new state while planning, so the details and a possible no-op are known before
 * anything is written. The commit checks that its starting point still holds and writes the
 * prepared state as one agent edit. The library route also holds an asset read set, which has to
 * be released when planning fails or the plan is disposed of.
 */
import type { OrganizationOperation } from '@quobrix/agent-core/operations/library'
import { isPlanOperation } from '@quobrix/agent-core/plan/contents'
import { cutText } from '@quobrix/agent-core/plan/cut-text'
import type { ProjectPlan } from '@quobrix/agent-core/plan/records'
import type { SavedPlanBlueprint } from '@quobrix/agent-core/plan/revise'
import type { ToolCall } from '@quobrix/agent-core/tools/catalogue'
import { outsideText } from '@quobrix/agent-core/wording/outside-text'
import { AssetOrganizationStore } from '@/document/core/asset-organization-store'
import { runHistoryCommand } from '@/document/core/history'
import { PlanStore } from '@/document/core/plan-store'
import type { AssetOrganization } from '@/document/records'
import {
  applyOrganizationOperations,
  folderPath,
  type LibraryOperation,
  setAssetOrganization,
} from '@/storage/library/asset-organization'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { runAgentEdit } from '../core/edit-transaction'
import { refuseInvalid, ToolCallError } from '../core/errors'
import { openAssetReadSet } from '../media/asset-read-set'
import type { HandlerContext, ToolPlan } from '../records'
import { type PlanOperation, planAfter } from './plan-steps'

const MAX_REFUSAL = 400
const MAX_NAME = 80
/**
 * An operation type missing from this set is not recognised as a library operation and ends in the
 * last refusal of organizeAssets. The satisfies clause rejects a misspelt type, but it does not
 * notice one that was left out, so a new library operation has to be added here by hand.
 */
const LIBRARY_OPERATIONS: ReadonlySet<string> = new Set([
  'create_folder',
  'rename_folder',
  'move_folder',
  'delete_folder',
  'assign_assets',
  'label_asset',
  'tag_assets',
] satisfies LibraryOperation['type'][])

/** The library or the plan of the open project; `propose_plan` may start from one of the blueprints. */
export async function organizeAssets(
  call: ToolCall<'organize_assets'>,
  context: HandlerContext,
  blueprints: ReadonlyMap<string, SavedPlanBlueprint> = new Map(),
): Promise<ToolPlan> {
  const { operations } = call.args
  // The two pure cases are tried first. What is left is a mixture or holds a type that neither
  // route knows.
  if (operations.every(isPlanOperation)) return planPlanEdit(call, operations, blueprints)
  if (operations.every(isLibraryOperation)) return planLibraryEdit(call, context, operations)
  // A plan operation beside anything else gets the advice to split the call. Without one, some
  // operation is of a type outside the set, and the final refusal answers it.
  if (operations.some(isPlanOperation)) {
    refuseInvalid('Plan operations and library operations go in separate calls.')
  }
  return refuseInvalid('Blueprints cannot be kept by this version of Quobrix Studio. Nothing was changed.')
}

function isLibraryOperation(operation: OrganizationOperation): operation is LibraryOperation {
  return LIBRARY_OPERATIONS.has(operation.type)
}

function planPlanEdit(
  { callId, args: { summary }, scope }: ToolCall<'organize_assets'>,
  operations: readonly PlanOperation[],
  blueprints: ReadonlyMap<string, SavedPlanBlueprint>,
): ToolPlan {
  // This very object is compared twice below: with the result, to find out that nothing changed,
  // and with the open plan at commit. A copy in its place would break both tests.
  const before = openPlan(scope.projectId)
  // Runs once, at planning. The commit stores this result instead of repeating the operations, so
  // the time and any new ID stay those of the planning.
  const next = planAfter(before, operations, Date.now(), blueprints)
  return {
    summary,
    details: [
      ...operations.map(describePlanOperation),
      'Only the project’s plan changes, as one Undo step. No clip, file or paid work is involved.',
    ],
    ...(next === before && { noOp: { summary: 'The plan already says this.', changed: false } }),
    commit() {
      // The next plan was built on the earlier one, so writing it over a plan that changed since
      // would drop that change.
      if (openPlan(scope.projectId) !== before) {
        throw new ToolCallError('stale', 'The plan changed during review. Read it again.')
      }
      return runAgentEdit(callId, summary, () => {
        runHistoryCommand('EDIT_PLAN', () => PlanStore.setState({ plan: next }), { planId: next.id })
        return { planId: next.id, version: next.version, timelineChanged: false }
      })
    },
  }
}

/**
 * Null means that the project has no plan yet, which is a valid state to propose from. A store
 * that belongs to another project is stale, and a plan marked unreadable is refused, so neither
 * can be mistaken for an absent plan.
 */
export function openPlan(projectId: string): ProjectPlan | null {
  const { projectId: owner, plan, unreadable } = PlanStore.getState()
  if (owner !== projectId) throw new ToolCallError('stale', 'Wait for the project to load.')
  if (unreadable === undefined) return plan
  return refuseInvalid('The plan of this project was made by a newer version and cannot be changed here.')
}

function describePlanOperation(operation: PlanOperation): string {
  switch (operation.type) {
    case 'propose_plan':
      return `Propose the plan${operation.title ? ` “${operation.title}”` : ''}.`
    case 'write_script':
      return `Write a script of ${operation.scenes.length} scenes.`
    case 'revise_script':
      return 'Revise the plan.'
    case 'mark_build':
      return `Mark where the build of scene ${operation.sceneId} stands.`
  }
}

function planLibraryEdit(
  { callId, args: { summary }, scope }: ToolCall<'organize_assets'>,
  { signal }: HandlerContext,
  operations: readonly LibraryOperation[],
): ToolPlan {
  // An asset named by several operations counts once: filing and tagging the same file gives one
  // ID here and in the receipt.
  const assetIds = [...new Set(operations.flatMap(namedAssets))]
  const assets = openAssetReadSet(scope, assetIds, signal)
  // Until the plan is returned, nobody else can release the read set. An error in working out the
  // change or its details therefore has to release it here.
  try {
    const { organization } = AssetOrganizationStore.getState()
    // Computed before the details are written, so a request that the library rejects is refused at
    // planning and not at commit.
    const change = organizationAfter(organization, operations)
    return {
      summary,
      details: [
        ...operations.map((operation) => describeLibraryOperation(operation, organization)),
        'Project folders, labels and tags only. Source filenames, physical locations, clip timing and captions remain unchanged.',
        'One undo step. This applies the proposed classification, not a claim that video content has been analyzed. Normal project save preserves the organization.',
      ],
      ...(change.next === change.before && {
        noOp: { summary: 'The library already matches this organization.', changed: false },
      }),
      commit() {
        // Has to come before the write, as time may have passed since the assets were opened.
        assets.assertCurrent()
        return runAgentEdit(callId, summary, () => {
          // Writes the change worked out at planning; the operations are not applied a second
          // time.
          setAssetOrganization(change)
          return {
            organizedAssetIds: assetIds,
            folderCount: change.next.folders.length,
            physicalFilesMoved: false,
            timelineChanged: false,
          }
        })
      },
      dispose: assets.dispose,
    }
  } catch (error) {
    // Releases and then passes the same error on, so the caller still sees the refusal itself.
    assets.dispose()
    throw error
  }
}

/**
 * Turns whatever the library throws into a refusal with its message, cut to MAX_REFUSAL. The IDs
 * of the present media are handed over with the operations, and a request for an asset of another
 * project is refused this way.
 */
function organizationAfter(organization: AssetOrganization, operations: readonly LibraryOperation[]) {
  const mediaIds = MediaLibraryStore.getState().mediaItems.map(({ id }) => id)
  try {
    return applyOrganizationOperations(organization, operations, mediaIds)
  } catch (error) {
    // Something thrown that is not an Error has no message to show; the empty text then gives way
    // to the general sentence below.
    const reason = error instanceof Error ? error.message : ''
    return refuseInvalid(cutText(reason, MAX_REFUSAL) || 'The organization request is invalid.')
  }
}

/**
 * Operations name several assets, one or none. The folder operations fall through to the empty
 * list.
 */
function namedAssets(operation: LibraryOperation): string[] {
  if ('assetIds' in operation) return operation.assetIds
  return 'assetId' in operation ? [operation.assetId] : []
}

/** Folders are told as they lie before the batch. */
function describeLibraryOperation(operation: LibraryOperation, organization: AssetOrganization): string {
  // Null stands for the root and has no folder to look up.
  const pathOf = (folderId: string | null) =>
    folderId === null ? 'Top level' : folderPath(organization, folderId).join(' / ')
  const assets = namedAssets(operation).map(assetName).join(', ')
  switch (operation.type) {
    case 'create_folder':
      return `Create folder: ${operation.path.join(' / ')}.`
    case 'rename_folder':
      return `Rename folder ${pathOf(operation.folderId)} to ${operation.name}.`
    case 'move_folder':
      return `Move folder ${pathOf(operation.folderId)} into ${pathOf(operation.parentId)}.`
    case 'delete_folder':
      return `Delete empty folder ${pathOf(operation.folderId)}. No media files are deleted.`
    case 'assign_assets':
      // Without a folder path the assets are taken out of their folder, told as Unfiled.
      return `File ${assets} in ${operation.folderPath?.join(' / ') ?? 'Unfiled'}.`
    case 'label_asset':
      return `Set project label for ${assets}: ${operation.label ?? 'use original filename'}.`
    case 'tag_assets': {
      // An empty list reads as none, so a line such as "Add: wide. Remove: none." stays complete.
      const listed = (tags: readonly string[]) => tags.join(', ') || 'none'
      return `Tags for ${assets}. Add: ${listed(operation.add)}. Remove: ${listed(operation.remove)}.`
    }
  }
}

function assetName(assetId: string): string {
  // An ID that the library does not know still gets a name, namely the ID itself, so describing
  // never fails on it.
  const { fileName = assetId } = MediaLibraryStore.getState().mediaById[assetId] ?? {}
  // Keeps what follows the last slash: footage/shot.mp4 becomes shot.mp4. A name that ends in a
  // slash leaves nothing there and falls back to the ID.
  return outsideText(fileName.split('/').at(-1) || assetId, MAX_NAME)
}
