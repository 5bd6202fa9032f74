/*
 * Plans the agent's regenerate_recipe call: the script runs and is checked while planning, and the
 * timeline changes only when the plan is committed. The plan's details tell changed settings from
 * kept ones, and after the commit a layout check can add notes to the receipt. The recipe read at
 * the start serves for the texts and the safe area, while the commit looks the group up again.
 */
import type { ToolCall } from '@quobrix/agent-core/tools/catalogue'
import { findClip, runAgentEdit } from '@/executor/core/edit-transaction'
import { refuseInvalid } from '@/executor/core/errors'
import { workingCanvas } from '@/executor/edits/families'
import type { HandlerContext, ToolPlan } from '@/executor/records'
import { receiptLayoutNotes } from '@/executor/review/layout-inspection'
import { applyRecipeRebuild, findRecipeGroup, type RecipeGroup, rebuildRecipe } from './recipe-rebuild'
import { toolIssues } from './run-script-tool'
import { requireDrawableShaders } from './script-shaders'

/** Runs the script of a recipe group again, with other settings or revised. */
export async function regenerateRecipe(
  call: ToolCall<'regenerate_recipe'>,
  context: HandlerContext,
): Promise<ToolPlan> {
  const { summary, recipeId, values, source, kind } = call.args
  const canvas = workingCanvas(call.scope.compositionId)
  const { recipe } = recipeGroup(recipeId)
  const run = await rebuildRecipe(
    recipeGroup(recipeId),
    { values, source, openMedia: true },
    canvas,
    context.signal,
  )
  if (!run.ok) refuseInvalid(run.message, { errors: toolIssues(run.issues) })
  const { rebuild } = run
  await requireDrawableShaders(rebuild.scene, canvas)
  // Checked after the last wait of the planning, since the project may have moved on while the
  // script and its shaders were processed.
  context.assertCurrent()
  const settings = Object.entries(rebuild.values)
  // Compared with the stored value by identity: a stored 12 that resolves to 12 is listed as kept,
  // while 14 gives a line that sets it. A setting that was never stored counts as set.
  const isKept = ([id, value]: (typeof settings)[number]) => recipe.values[id] === value
  const kept = settings.filter(isKept).map(([id, value]) => `${id} ${JSON.stringify(value)}`)
  return {
    summary,
    details: [
      `Rebuilds “${recipe.name}” (${rebuild.scene.layers.length} layers)`,
      ...settings.flatMap((setting) =>
        isKept(setting) ? [] : [`Sets ${setting[0]} to ${JSON.stringify(setting[1])}`],
      ),
      ...(kept.length > 0 ? [`Keeps stored settings: ${kept.join(', ')}.`] : []),
      ...(rebuild.source === recipe.source ? [] : ['Uses a revised script']),
      'Keeps your changes to its layers; layers you deleted stay deleted. One Undo step.',
    ],
    // Applies the scene that was compiled during planning; the script is not run again. No made
    // value is passed, so the marks on new layers of this timeline are left to the edit around it.
    commit() {
      // The person's own keys keep their marks; only keys between them are the script's.
      return runAgentEdit(
        call.callId,
        summary,
        () => applyRecipeRebuild(recipeGroup(recipeId), rebuild, canvas, { kind }),
        undefined,
        { allowOverride: true },
      )
    },
    async afterCommit(result, guard) {
      const { created, updated } = result.data as { created: string[]; updated: string[] }
      const { safeArea } = recipe
      // Covers the created and updated layers, those in nested compositions included; removed and
      // skipped ones are not inspected.
      const made = { itemIds: [...created, ...updated], ...(safeArea && { safeArea }) }
      const layout = await receiptLayoutNotes(call, made, guard)
      // The notes are added to a copy of the result, and with none the result passes through
      // unchanged.
      return layout.length > 0 ? { ...result, data: { ...(result.data as object), layout } } : result
    },
  }
}

function recipeGroup(recipeId: string): RecipeGroup {
  // Refuses when the clip that was found is not a recipe group, so callers can use the returned
  // recipe without a check.
  return findRecipeGroup(findClip(recipeId).id) ?? refuseInvalid(`${recipeId} is not a recipe layer.`)
}
