/*
 * Starts the page by installing the harness and then registering the checks.
 */
import '@quobrix/agent-core/no-generated-code'
import { registerChecks } from '../checks/register'
import { installHarness } from './install'

installHarness()
registerChecks()
