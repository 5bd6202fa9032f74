import { supportFolder } from '../../cli/engine-options'
import { callRunningApp } from '../single-instance'
import { readAuthRequestBody } from './auth-request-body'

const LOOPBACK_HOST = /^(?:(?:.+\.)?localhost|127\.0\.0\.1|\[::1\])$/

/**
 * An app under development may have no links of its own yet: the sign-in page, which its development server serves,
 * posts the token, and this hands it to the app that is open.
 */
export async function acceptLocalSignIn(
  request: Request,
  { scheme, profile }: { scheme: string; profile: string },
): Promise<Response> {
  const { origin, hostname } = new URL(request.url)
  if (!LOOPBACK_HOST.test(hostname) || request.headers.get('origin') !== origin) {
    return new Response(null, { status: 403 })
  }
  const body = await readAuthRequestBody(request).catch(() => undefined)
  if (typeof body?.token !== 'string') return new Response(null, { status: 400 })
  const { exit } = await callRunningApp(supportFolder(profile), [
    `${scheme}://auth/callback#token=${body.token}`,
  ])
  return new Response(null, { status: exit === 0 ? 204 : 400 })
}
