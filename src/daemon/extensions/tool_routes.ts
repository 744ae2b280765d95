/*
 * Runs a tool by its name through `runTool` for two kinds of callers: the first route lets a
 * failure be thrown, the second turns it into an ordinary answer.
 */
import { recordOf } from '../../shared/api/json_record';
import { toRefusal } from '../common/refusal';
import { requiredText } from '../common/request_fields';
import type { RecordRouteTable } from '../wire/method_table';
import { runTool, type ToolParts } from './run_tool';

export const toolRoutes: RecordRouteTable<ToolParts> = {
  'POST /api/v1/tools/invoke': (daemon, request) =>
    runTool(daemon, requiredText(request, 'tool'), recordOf(request.arguments)),

  /** Tells of a tool's failure in its answer. */
  'POST /api/rpc/tool/execution/run'(daemon, request) {
    // Read outside the `try`, so a bad request isn't reported as a failure of the tool.
    const name = requiredText(request, 'tool');
    try {
      return { success: true, output: runTool(daemon, name, recordOf(request.arguments)) };
    } catch (error) {
      return { success: false, output: null, errorMessage: toRefusal(error).message };
    }
  },
};
