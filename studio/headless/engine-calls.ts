import { existsSync } from 'node:fs'
import { request as requestHttp } from 'node:http'
import { request as requestHttps } from 'node:https'
import { resolve } from 'node:path'
import { text } from 'node:stream/consumers'
import type { Project } from '@/document/records'
import { CliError } from './lib/cli-error'
import { ContractValidationError } from './lib/contract'
import { engineFailure, engineMessage, inlineJson, type Options, type ParsedCommand } from './lib/engine-cli'
import { engineInput, projectOf, startHarness } from './lib/engine-input'
import { isMissingPath } from './lib/http-security'
import { CutOffError, chromeArgsOfEnvironment, sharedBrowser, withHarnessPage } from './lib/page-session'
import { projectMattes } from './lib/vision-results'
import { withProjectIds } from './lib/whole-ids'
import { findWorkspace, type MediaUrlOf, readProjectFontFiles } from './lib/workspace'
import type { FailureCode, HarnessApi, Page } from './records'
import { withWarmPage } from './warm-page'

type CallInput = Readonly<Record<string, unknown>>

/** What a method of the harness page answers, its refusals taken out. */
export type MethodAnswer = Readonly<Record<string, unknown>>

export interface EngineCall {
  /** In place of the method that the command has. */
  method?: string
  input: CallInput
  /** Makes the printed fields of the answer, and may write files; without it the answer is printed as it comes. */
  finish?(answer: MethodAnswer): object | Promise<object>
}

export async function runEngine(
  method: string,
  { input, finish }: EngineCall,
  parsed: ParsedCommand,
): Promise<object> {
  const answer = await engineCall(parsed.options, method, input, projectFileOf(parsed))
  return finish ? finish(answer) : answer
}

function projectFileOf({ options, positional }: ParsedCommand): string | undefined {
  return positional.project ?? positional.document ?? textOf(options.project)
}

/** Calls the page through the named service, else a page of our own. Fonts come along when there is a project file. */
export async function engineCall(
  options: Options,
  method: string,
  input: CallInput,
  projectFile?: string,
): Promise<MethodAnswer> {
  const service = serviceUrl(options)
  const named = withWholeIds(input)
  const given = projectFile === undefined ? named : withFontFiles(named, projectFile, workspaceOf(options))
  try {
    const answer = await (service === undefined
      ? callLocal(options, method, given)
      : callService(service, method, given))
    return checkedAnswer(answer)
  } catch (error) {
    throw error instanceof CliError ? error : new CliError('engine_failed', engineMessage(error))
  }
}

/** Those in the arguments of a tool are for the page, which knows the timeline that they name. */
function withWholeIds(input: CallInput): CallInput {
  const project = projectOf(input)
  if (!project) return input
  const { project: _, args: __, ...named } = input
  return { ...input, ...withProjectIds(project, named) }
}

/** A refusal becomes the command's failure. */
export function checkedAnswer(answer: unknown): MethodAnswer {
  const failure = engineFailure(answer)
  if (failure) throw failure
  return answer as MethodAnswer
}

export function serviceUrl(options: Options): string | undefined {
  const { service = process.env.QUOBRIX_SERVICE } = options
  return typeof service === 'string' && service ? service : undefined
}

/** The library folder that the command line names. */
export function workspaceOf({ workspace }: Options): string | undefined {
  return typeof workspace === 'string' ? findWorkspace(resolve(workspace)) : undefined
}

function withFontFiles(input: CallInput, projectFile: string, workspace: string | undefined): CallInput {
  const project = input.project as Project | undefined
  if (!Array.isArray(project?.fonts)) return input
  const isFile = inlineJson(projectFile, existsSync) === undefined
  const projectJsonPath = isFile ? resolve(projectFile) : undefined
  const fontFiles = readProjectFontFiles(project, { projectJsonPath, workspace })
  return fontFiles.length > 0 ? { ...input, fontFiles } : input
}

/** Waits as long as the service takes. */
async function callService(url: string, method: string, input: CallInput): Promise<unknown> {
  const { status, body } = await post(url, JSON.stringify({ method, input })).catch((error: Error) => {
    throw new CliError('service_unavailable', `No headless service at ${url}: ${error.message}`)
  })
  const answer = parseAnswer(body)
  if (status >= 200 && status < 300 && answer.ok !== false) return answer.result
  const message = answer.error?.message ?? `The service answered ${status}.`
  throw new CliError(refusalCode(status), message, answer.error)
}

/** Whose fault it was that the service gave no result. */
function refusalCode(status: number): FailureCode {
  if (status === 401) return 'service_unavailable' // to callers without its token
  return status >= 400 && status < 500 ? 'invalid_input' : 'engine_failed'
}

async function post(url: string, body: string): Promise<{ status: number; body: string }> {
  const address = new URL('/v1/call', url)
  const token = process.env.QUOBRIX_SERVICE_TOKEN
  const headers = {
    'content-type': 'application/json',
    'content-length': Buffer.byteLength(body),
    ...(token && { authorization: `Bearer ${token}` }),
  }
  return new Promise((answered, failed) => {
    const send = address.protocol === 'https:' ? requestHttps : requestHttp
    send(address, { method: 'POST', headers }, (response) => {
      text(response).then(
        (received) => answered({ status: response.statusCode ?? 0, body: received }),
        failed,
      )
    })
      .on('error', failed)
      .end(body)
  })
}

function parseAnswer(body: string): { ok?: boolean; result?: unknown; error?: { message?: string } } {
  try {
    return JSON.parse(body) ?? {}
  } catch {
    return {}
  }
}

async function callLocal(options: Options, method: string, input: CallInput): Promise<unknown> {
  const workspace = workspaceOf(options)
  return withLocalPage(options, workspace, async (page, mediaUrlOf) => {
    const given = engineInput(method, workspace, input, mediaUrlOf)
    const project = projectOf(input)
    const mattes = workspace && project && (await projectMattes(page, project, workspace, mediaUrlOf))
    return callPage(page, method, { ...given, ...mattes })
  })
}

/** Servers, page and browser are closed whatever happens, unless this process keeps them for the next call. */
export async function withLocalPage<T>(
  options: Options,
  workspace: string | undefined,
  operation: (page: Page, mediaUrlOf: MediaUrlOf) => Promise<T>,
  /** For long films: the pages of a shared browser keep their files in memory. */
  { onDisk = false } = {},
): Promise<T> {
  const devUrl = textOf(options['harness-url'])
  const pages = { workspace, build: options.build !== undefined, distDir: textOf(options.dist) }
  const browser = onDisk ? undefined : await sharedBrowser()
  if (browser && devUrl === undefined) {
    try {
      return await withWarmPage(browser, pages, operation)
    } catch (error) {
      // A browser that crashed has answered nothing: the call begins anew in another one.
      if (browser.isConnected() || error instanceof CutOffError) throw error
      return withWarmPage((await sharedBrowser())!, pages, operation)
    }
  }

  const { harnessUrl, route, mediaUrlOf, closeServers } = await startHarness({ ...pages, devUrl })
  const headless = options.head === undefined
  const session = { harnessUrl, route, headless, launchArgs: chromeArgsOfEnvironment() }
  try {
    return await withHarnessPage(session, (page) => operation(page, mediaUrlOf))
  } finally {
    await closeServers()
  }
}

function textOf(option: string | true | undefined): string | undefined {
  return option === true ? undefined : option
}

type MethodName = keyof HarnessApi

/** The input goes as a text: a large project's values one by one take three times as long. */
export async function callPage(page: Page, method: string, input: CallInput): Promise<unknown> {
  return page.evaluate(
    (call) => {
      const run = window.quobrix[call.method as MethodName] as (input: CallInput) => unknown
      return run(JSON.parse(call.input))
    },
    { method, input: JSON.stringify(input) },
  )
}

/** The failure of a task that runs here, as the command reports it. */
export function taskError(error: unknown): CliError {
  if (error instanceof CliError) return error
  const message = engineMessage(error)
  const { name, statusCode = 0 } = (error ?? {}) as { name?: string; statusCode?: number }
  if (name === 'MissingMediaError') {
    return new CliError('not_found', `${message}. Name the folder they were imported into with --workspace.`)
  }
  if (isMissingPath(error)) {
    const { path } = error as NodeJS.ErrnoException
    return new CliError('not_found', path === undefined ? message : `Not found: ${path}`)
  }
  const isRefused = (statusCode >= 400 && statusCode < 500) || error instanceof ContractValidationError
  return new CliError(isRefused ? 'invalid_input' : 'engine_failed', message)
}
