import { isDeepStrictEqual } from 'node:util'
import type { ApprovalMode } from '@quobrix/desktop-bridge/agent-host-protocol'

/** With these Codex uses its tools one by one, so that each reaches the editor or the person. */
const FEATURES = {
  code_mode: { enabled: false, direct_only_tool_namespaces: [], excluded_tool_namespaces: [] },
  code_mode_host: { enabled: true, disable_in_process_fallback: true },
  apps: false,
  plugins: false,
}

/** The project's folder is its sandbox; the network lets its `quobrix` commands reach the editor's socket. */
const SANDBOX = ['--sandbox', 'workspace-write', '-c', 'sandbox_workspace_write.network_access=true']

export function codexArguments(approvalMode: ApprovalMode | undefined): string[] {
  const settings = Object.entries(FEATURES).flatMap(([feature, value]) =>
    typeof value === 'object'
      ? Object.entries(value).map(([name, part]) => `features.${feature}.${name}=${JSON.stringify(part)}`)
      : [`features.${feature}=${value}`],
  )
  const sandbox = approvalMode === 'full-access' ? [] : SANDBOX
  return [...sandbox, ...settings.flatMap((setting) => ['-c', setting]), 'app-server']
}

export class CodexPolicyError extends Error {
  override name = 'CodexPolicyError'
}

/** A managed policy may win over our settings; then no model is asked. */
export function checkCodexPolicy(answer: unknown): void {
  const { config } = (answer ?? {}) as { config?: { features?: Record<string, unknown> } }
  const features = config?.features ?? {}
  if (Object.entries(FEATURES).every(([name, value]) => isDeepStrictEqual(features[name], value))) return
  throw new CodexPolicyError(
    'Codex settings prevent safe editor-tool routing. Update Quobrix or check the managed Codex policy; no model request was sent.',
  )
}
