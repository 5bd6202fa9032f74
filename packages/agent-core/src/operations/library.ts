/*
 * Checks the requests that organize a project: folders, labels and tags, along with plans,
 * scripts, blueprints and series. The library members are spelled out here, whereas the others
 * spread field sets from the plan modules and add just the `type`. Names for folders and tags go
 * through one schema that trims before it measures, so parsed names can differ from those sent.
 */
import { z } from 'zod'
import { idSchema, idsSchema } from '../fields'
import {
  deleteBlueprintFields,
  planBuildFields,
  rememberSeriesFields,
  saveBlueprintFields,
  saveSeriesFields,
} from '../plan/build'
import { proposePlanFields, reviseScriptFields, writeScriptFields } from '../plan/revise'

/** A library folder or a tag. */
export const organizationNameSchema = z.string().trim().min(1).max(80)

/** From the top of the library, one name a level. */
const folderPathSchema = z.array(organizationNameSchema).min(1).max(8)

/**
 * An empty list is fine, and `tag_assets` needs both lists, so a request that just adds tags sends
 * an empty `remove`. Repeated names are not caught here.
 */
const tags = z.array(organizationNameSchema).max(20)

/**
 * Where null is allowed it has to be written out: leaving out `parentId`, `folderPath` or `label`
 * is an error and not a quiet reset.
 */
export const organizationOperationSchema = z.discriminatedUnion('type', [
  z.strictObject({ type: z.literal('create_folder'), path: folderPathSchema }),
  z.strictObject({ type: z.literal('rename_folder'), folderId: idSchema, name: organizationNameSchema }),
  /** Null moves it to the top. */
  z.strictObject({ type: z.literal('move_folder'), folderId: idSchema, parentId: idSchema.nullable() }),
  z.strictObject({ type: z.literal('delete_folder'), folderId: idSchema }),
  z.strictObject({
    type: z.literal('assign_assets'),
    assetIds: idsSchema,
    folderPath: folderPathSchema.nullable(),
  }),
  z.strictObject({
    type: z.literal('label_asset'),
    assetId: idSchema,
    label: z.string().trim().min(1).max(160).nullable(),
  }),
  z.strictObject({ type: z.literal('tag_assets'), assetIds: idsSchema, add: tags, remove: tags }),
  z.strictObject({ type: z.literal('propose_plan'), ...proposePlanFields }),
  z.strictObject({ type: z.literal('write_script'), ...writeScriptFields }),
  z.strictObject({ type: z.literal('revise_script'), ...reviseScriptFields }),
  z.strictObject({ type: z.literal('mark_build'), ...planBuildFields }),
  z.strictObject({ type: z.literal('save_blueprint'), ...saveBlueprintFields }),
  z.strictObject({ type: z.literal('delete_blueprint'), ...deleteBlueprintFields }),
  z.strictObject({ type: z.literal('save_series'), ...saveSeriesFields }),
  z.strictObject({ type: z.literal('remember_series'), ...rememberSeriesFields }),
])

/**
 * Names in it are already trimmed, so they can be compared without trimming again.
 */
export type OrganizationOperation = z.infer<typeof organizationOperationSchema>
