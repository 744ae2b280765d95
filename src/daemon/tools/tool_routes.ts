/*
 * Answers requests for stored artifacts and for running tools. Both tool routes hand the name and
 * arguments to `runTool` and differ in how a thrown error comes back: the first lets it leave the
 * handler, the second turns it into an answer with `success: false`.
 */
import { recordOf } from '../../shared/api/json_record';
import { mediaTypeOf } from '../projects/project_files';
import type { RecordRouteTable, RouteTable } from '../server/method_table';
import { toRefusal } from '../server/refusal';
import { requiredText } from '../server/request_fields';
import { runTool } from './run_tool';

export const artifactRoutes: RouteTable = {
  'GET /api/v1/tasks/artifact'(daemon, { parameters, response }) {
    // Read before the head is written, so that an error here comes before any 200 has gone out.
    const { name, bytes } = daemon.artifacts.read(
      requiredText(parameters, 'execId'),
      requiredText(parameters, 'index'),
    );
    response.writeHead(200, { 'content-type': mediaTypeOf(name), 'content-length': bytes.length });
    response.end(bytes);
  },
};

export const toolRoutes: RecordRouteTable = {
  'POST /api/v1/tools/invoke': (daemon, request) =>
    runTool(daemon, requiredText(request, 'tool'), recordOf(request.arguments)),

  /** Tells of a tool's failure in its answer. */
  'POST /api/rpc/tool/execution/run'(daemon, request) {
    // Outside the `try`, so an error about the name itself leaves the handler.
    const name = requiredText(request, 'tool');
    try {
      return { success: true, output: runTool(daemon, name, recordOf(request.arguments)) };
    } catch (error) {
      return { success: false, output: null, errorMessage: toRefusal(error).message };
    }
  },
};
