/*
 * Makes the record that a project keeps of its creation, and checks one that comes back from
 * storage. A value that fails any check is given up as a whole and read as null, so callers can
 * start a new record instead.
 */
import type { CreationRequest, SavedAgentRequest } from '@/conversation/records'
import type { CreationRecord } from '../records'

export function newCreationRecord(request: CreationRequest | null): CreationRecord {
  return { version: 1, request, sourceAssetId: null, itemIds: [], supportingAssetIds: [] }
}

/** As the conversation takes it up. */
export function savedRequestOf(request: CreationRequest): SavedAgentRequest {
  const { quickstart: _quickstart, ...saved } = request
  return saved
}

/** Null for what is no such record, or of another version. */
export function readStoredRecord(value: unknown): CreationRecord | null {
  const record = (value ?? {}) as Partial<Record<keyof CreationRecord, unknown>>
  const { version, request, sourceAssetId, itemIds, supportingAssetIds } = record
  const isRecord =
    version === 1 &&
    (request === null || isRequest(request)) &&
    (sourceAssetId === null || typeof sourceAssetId === 'string') &&
    isIdList(itemIds) &&
    isIdList(supportingAssetIds)
  // The stored value itself is returned, not a copy of the checked fields, so optional ones such
  // as `kept` come through unchecked.
  return isRecord ? (value as CreationRecord) : null
}

function isRequest(value: unknown): value is CreationRequest {
  return typeof (value as CreationRequest | undefined)?.prompt === 'string'
}

function isIdList(value: unknown): value is string[] {
  return Array.isArray(value) && value.every((id) => typeof id === 'string')
}
