/*
 * Makes the engine's verbs from the shared tool schemas, once, at load.
 */
import { toolSchemas } from '@quobrix/agent-core/tools/catalogue'
import type { EngineVerb } from '../records'
import { defineVerbs } from './engine-verbs'

export const QUOBRIX_VERBS: readonly EngineVerb[] = defineVerbs(toolSchemas)
