/*
 * Answers a request for the available ids and settings of one category with a searchable, paged
 * list. The category selects a function from a table; its entries are filtered by the query words,
 * counted and sliced. The functions translate registries, catalogues and schemas into plain
 * entries, and paging and search live in the handler alone, so a new category needs only a list of
 * JSON-ready objects.
 */
import { AUDIO_EFFECT_DEFINITIONS } from '@quobrix/agent-core/catalogue/audio-effects'
import { scene3DOperationSchema } from '@quobrix/agent-core/operations/scene-3d'
import type { ToolArgs, ToolCall } from '@quobrix/agent-core/tools/catalogue'
import { describeSchema } from '@quobrix/agent-core/wording/describe-schema'
import { foldText } from '@/base/names'
import { gpuEffectRegistry } from '@/document/core/effect-registry'
import { transitionDefinitions } from '@/document/core/transition-catalogue'
import { buildTextPresetFields, textStylePresets } from '@/document/values/text-style-presets'
import { openTimelineCanvas } from '@/editing/keys/evaluation-context'
import { LOOKS } from '@/effects/color/looks'
import type { HandlerContext, ToolResult } from '../../records'
import { listFonts } from './font-options'
import { listMotionPresets, listTextMotions, listTextPresets, listTransitionPresets } from './preset-options'
import { listShaders } from './shader-options'

type Category = ToolArgs<'list_finishing_options'>['category']

/** What an operation acts on. */
const ADDRESS_FIELDS: ReadonlySet<string> = new Set(['type', 'compositionId', 'itemId'])

/**
 * The mapped type requires an entry for every category, so adding one to the tool's arguments
 * fails to compile until it is listed here. The handler passes shaderId to whichever list is
 * chosen; functions that declare no parameter ignore it.
 */
const LISTS: { [Name in Category]: (shaderId?: string) => object[] | Promise<object[]> } = {
  effects: listEffects,
  looks: () => LOOKS.map(({ id, params }) => ({ id, settings: params })),
  text_motion: listTextMotions,
  text_presets: listTextPresets,
  motion_presets: listMotionPresets,
  text_styles: listTextStyles,
  transitions: listTransitions,
  transition_presets: listTransitionPresets,
  fonts: listFonts,
  scene_3d: listSceneSettings,
  shaders: listShaders,
  audio_effects: () =>
    Object.values(AUDIO_EFFECT_DEFINITIONS).map(({ type, ...definition }) => ({ id: type, ...definition })),
}

/** The real ids and settings of one category, a page at a time. */
export async function listFinishingOptions(
  { args: { category, query, shaderId, offset, limit } }: ToolCall<'list_finishing_options'>,
  _context: HandlerContext,
): Promise<ToolResult> {
  // Awaiting handles plain arrays and promises alike.
  const all = await LISTS[category](shaderId)
  // An empty query splits into one empty word, which every text includes, so nothing is filtered
  // out.
  const words = foldText(query ?? '').split(/\s+/)
  const found = all.filter((entry) => {
    // The search covers the whole serialized entry, including field names and nested settings.
    // Every word must occur, in any order and also inside longer words, so "blur radius" finds a
    // blur that has a radius parameter.
    const text = foldText(JSON.stringify(entry))
    return words.every((word) => text.includes(word))
  })
  // With 45 matches and a limit of 40, offset 0 gives nextOffset 40; offset 40 ends at 80, past
  // the total, and gives null. The total counts matches, not the whole category.
  const end = offset + limit
  return {
    summary: `${found.length} ${category.replaceAll('_', ' ')}${query ? ` match “${query}”` : ''}.`,
    data: {
      category,
      options: found.slice(offset, end),
      total: found.length,
      nextOffset: end < found.length ? end : null,
    },
  }
}

function listEffects(): object[] {
  // Effects marked custom are left out. Choice options are reduced to their values, which drops
  // their labels.
  return [...gpuEffectRegistry.values()]
    .filter(({ custom }) => !custom)
    .map(({ id, name, category, params }) => ({
      id,
      label: name,
      category,
      params: Object.fromEntries(
        Object.entries(params).map(([key, { type, label, default: standard, min, max, unit, options }]) => [
          key,
          { type, label, default: standard, min, max, unit, options: options?.map(({ value }) => value) },
        ]),
      ),
    }))
}

function listTransitions(): object[] {
  // These two transitions depend on something in the project, so their entries say where it comes
  // from. For other ids the lookup is undefined, and spreading that adds nothing.
  const uses: Record<string, object> = {
    composition: {
      plays:
        "the project's composition named by compositionId, across the transition; its shapes with style transitionSource show the outgoing and incoming clips",
    },
    shader: {
      draws: "the project's transition shader named by shaderId; set it with edit_shader set_transition",
    },
  }
  return transitionDefinitions.map(({ id, label, category, parameters }) => ({
    id,
    label,
    category,
    ...uses[id],
    ...(parameters && {
      params: Object.fromEntries(
        parameters.map(({ key, type, label: name, defaultValue, min, max, unit }) => [
          key,
          { type, label: name, default: defaultValue, min, max, unit },
        ]),
      ),
    }),
  }))
}

function listTextStyles(): object[] {
  // The canvas is read once and shared by all presets, whose text is then built for it.
  const canvas = openTimelineCanvas()
  return textStylePresets.map(({ id, label }) => ({
    id,
    label,
    lines: buildTextPresetFields(id, canvas).text?.split('\n'),
  }))
}

/** Of the scene and of its cameras, as the operations of `edit_3d` take them. */
function listSceneSettings(): object[] {
  return (['set_scene', 'set_camera'] as const).flatMap((operation) => {
    // The schema is a union with one member per operation, found by its literal type. If none
    // matched, the operation would add no entries instead of failing.
    const schema = scene3DOperationSchema.options.find(({ shape }) => shape.type.value === operation)
    // Settings come straight from the schema's fields, so one added there is listed without a
    // change here. Address fields are skipped because they name the target rather than a setting.
    return Object.entries(schema?.shape ?? {})
      .filter(([name]) => !ADDRESS_FIELDS.has(name))
      .map(([id, field]) => ({ id, operation, accepts: describeSchema(field) }))
  })
}
