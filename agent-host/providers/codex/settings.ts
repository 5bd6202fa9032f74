import { isDeepStrictEqual } from 'node:util'
import { newReason } from '@/base/text-error'
import { UnfitAgentError } from '../provider-errors'
import { codexSandbox, SANDBOX_NAME, type Surroundings } from './sandbox'

/** With these Codex uses its tools one by one, so that each reaches the editor or the person. */
const FEATURES = {
  code_mode: { enabled: false, direct_only_tool_namespaces: [], excluded_tool_namespaces: [] },
  code_mode_host: { enabled: true, disable_in_process_fallback: true },
  apps: false,
  plugins: false,
  // Without it, a sandbox that reaches our socket reaches every host too.
  network_proxy: true,
}

const SETTINGS = {
  features: {
    ...FEATURES,
    remote_plugin: false,
    tool_suggest: false,
    // Both go on working where no run shows it.
    goals: false,
    multi_agent: false,
    default_mode_request_user_input: true,
    unbounded_connection_retries: false,
  },
  tools: { update_plan: { enabled: true } },
  analytics: { enabled: false },
  check_for_update_on_startup: false,
  // A login shell puts the person's folders before ours in PATH.
  allow_login_shell: false,
}

/** Without surroundings, for a process that runs no turn. */
export function codexArguments(surroundings?: Surroundings): string[] {
  const settings = {
    ...SETTINGS,
    ...(surroundings && {
      default_permissions: SANDBOX_NAME,
      permissions: { [SANDBOX_NAME]: codexSandbox(surroundings) },
      // Else Codex notes in the person's settings that it trusts the project's folder.
      projects: { [surroundings.run.cwd]: { trust_level: 'untrusted' } },
    }),
  }
  const lines = Object.entries(settings).flatMap(([group, value]) =>
    group === 'projects' || typeof value !== 'object'
      ? `${group}=${toml(value)}`
      : Object.entries(value).map(([name, part]) => `${group}.${name}=${toml(part)}`),
  )
  return ['app-server', ...lines.flatMap((line) => ['-c', line])]
}

/** A managed policy may win over our settings; then no model is asked. */
export function checkCodexPolicy(answer: unknown): void {
  const { config } = (answer ?? {}) as { config?: { features?: Record<string, unknown> } }
  const features = config?.features ?? {}
  if (!Object.entries(FEATURES).every(([name, value]) => isDeepStrictEqual(features[name], value))) {
    throw new UnfitAgentError(newReason('errors.codexPolicy'))
  }
}

/** On one line, as a value on the command line has to be. */
function toml(value: unknown): string {
  if (typeof value !== 'object' || value === null || Array.isArray(value)) return JSON.stringify(value)
  return `{${Object.entries(value).map(([name, part]) => `${JSON.stringify(name)}=${toml(part)}`)}}`
}
