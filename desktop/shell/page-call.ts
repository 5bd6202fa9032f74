import type { DevToolsSession } from './devtools'

/** The shell's own scripts run there; those of the page neither see nor change them. */
export const OWN_WORLD = 'quobrix-shell'

/** Sends the function as text: it sees nothing but its argument. Fails when the document goes meanwhile. */
export async function callInPage<Argument, Result>(
  page: DevToolsSession,
  frameId: string,
  call: (argument: Argument) => Result | Promise<Result>,
  argument: Argument,
): Promise<Result> {
  const { executionContextId: contextId } = await page.send('Page.createIsolatedWorld', {
    frameId,
    worldName: OWN_WORLD,
  })
  const { result, exceptionDetails } = await page.send('Runtime.evaluate', {
    contextId,
    awaitPromise: true,
    returnByValue: true,
    expression: `(${call})(${JSON.stringify(argument)})`,
  })
  if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text)
  return result.value
}
