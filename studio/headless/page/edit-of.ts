import type { EngineEdit } from '../lib/contract'

/** The fields of one kind of edit. */
export type EditOf<Name extends EngineEdit['op']> = Extract<EngineEdit, { op: Name }>
