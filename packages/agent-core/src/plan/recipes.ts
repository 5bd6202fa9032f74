import { z } from 'zod'
import { keyedRecord, safeAreaSchema, scriptSourceSchema } from '../fields'
import { graphicControlsSchema, graphicValuesSchema } from '../graphics/controls'

const MAX_RECIPE_LAYERS = 1200

/** Names a node of a scene script. */
export const nodeKeySchema = z.string().regex(/^[A-Za-z_][\w.-]{0,79}$/)

/** A group of layers that a script makes, so that it can be made again with new settings. */
export const recipeSpecSchema = z.strictObject({
  version: z.literal(1),
  name: z.string().trim().min(1).max(80),
  source: scriptSourceSchema,
  /** The settings that the script declares. */
  controls: graphicControlsSchema,
  values: graphicValuesSchema,
  /** The layer made for each node; one that was deleted is not made again. */
  layers: keyedRecord(
    nodeKeySchema,
    z.string().min(1).max(160),
    MAX_RECIPE_LAYERS,
    `A recipe holds at most ${MAX_RECIPE_LAYERS} layers.`,
  ),
  safeArea: safeAreaSchema.optional(),
})

export type RecipeSpec = z.infer<typeof recipeSpecSchema>
