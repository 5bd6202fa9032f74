/*
 * Speaks to the hosted service about generations: the catalogue, the latest jobs, single jobs and
 * their outputs. Each call needs a hosted account, which requireHostedAccount supplies. A job can
 * be reached by its own id or by the operation id it was submitted with, so it can be found even
 * if the answer to the submission never arrived.
 */
import { ApiError, hostedApiFetch, hostedApiJson } from '@/base/hosted-api'
import { requireHostedAccount } from './hosted-requests'
import type { GenerationModel, GenerationOutput, GenerationRequest, GenerationView } from './records'

interface ModelCatalogue {
  rateCardVersion: string
  models: GenerationModel[]
}

/** Files of a request, by input. */
export type InputFiles = ReadonlyMap<string, readonly File[]>

const PATH = '/api/generations'

export function requestCatalogue(signal?: AbortSignal): Promise<ModelCatalogue> {
  return read(`${PATH}/models`, signal)
}

/** Newest first. */
export function recentGenerations(limit: number, signal?: AbortSignal): Promise<unknown> {
  return read(`${PATH}?limit=${limit}`, signal)
}

/** What was made under an operation id; null when the service never heard of it. */
export async function findGeneration(
  operationId: string,
  signal?: AbortSignal,
): Promise<GenerationView | null> {
  try {
    // The await is needed here: without it a rejection would pass by the catch below, and a 404
    // would not become null.
    return await read(`${PATH}/operations/${encodeURIComponent(operationId)}`, signal)
  } catch (error) {
    if (error instanceof ApiError && error.status === 404) return null
    throw error
  }
}

export function readGeneration(id: string, signal?: AbortSignal): Promise<GenerationView> {
  return read(pathOf(id), signal)
}

/** The same operation id never starts, nor charges, a second time. */
export function submitGeneration(
  request: GenerationRequest,
  files: InputFiles,
  operationId: string,
  signal?: AbortSignal,
): Promise<GenerationView> {
  const form = new FormData()
  form.set('request', JSON.stringify(request))
  // Several files of one input share a field name such as `input.image`; append keeps them all,
  // where set would leave only the last.
  for (const [input, attached] of files) for (const file of attached) form.append(`input.${input}`, file)
  return hostedApiJson(
    PATH,
    { method: 'POST', body: form, headers: { 'Idempotency-Key': operationId } },
    requireHostedAccount(),
    signal,
  )
}

export function stopGeneration(id: string): Promise<GenerationView> {
  return hostedApiJson(`${pathOf(id)}/cancel`, { method: 'POST' }, requireHostedAccount())
}

export async function downloadOutput(
  id: string,
  { index, contentType }: GenerationOutput,
  signal?: AbortSignal,
): Promise<Blob> {
  const path = `${pathOf(id)}/outputs/${index}`
  // Fetched as a raw response because the body is a file, not JSON; so the status has to be
  // checked here.
  const response = await hostedApiFetch(path, {}, requireHostedAccount(), signal)
  if (!response.ok) {
    throw new ApiError(response.status, { error: `The result could not be downloaded (${response.status}).` })
  }
  const blob = await response.blob()
  // Without a type of its own the blob takes the one the job's view states, from which outputFile
  // derives the extension.
  return blob.type ? blob : new Blob([blob], { type: contentType })
}

function pathOf(id: string): string {
  // Encoded, so that a slash or question mark in an id cannot change the path.
  return `${PATH}/${encodeURIComponent(id)}`
}

/**
 * The caller names the type of the answer; nothing here compares it with what arrives.
 */
function read<Answer>(path: string, signal?: AbortSignal): Promise<Answer> {
  return hostedApiJson(path, { method: 'GET' }, requireHostedAccount(), signal)
}
