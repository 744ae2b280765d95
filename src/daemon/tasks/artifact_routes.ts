/*
 * Sends the bytes of one stored artifact, found by execution id and index, with a media type taken
 * from its name.
 */
import { requiredText } from '../common/request_fields';
import { mediaTypeOf } from '../projects/project_files';
import type { RouteTable } from '../wire/method_table';
import type { ArtifactStore } from './artifact_store';

interface Parts {
  artifacts: ArtifactStore;
}

export const artifactRoutes: RouteTable<Parts> = {
  'GET /api/v1/tasks/artifact'(daemon, { parameters, response }) {
    // An unknown artifact throws here, before any header has gone out.
    const { name, bytes } = daemon.artifacts.read(
      requiredText(parameters, 'execId'),
      requiredText(parameters, 'index'),
    );
    response.writeHead(200, { 'content-type': mediaTypeOf(name), 'content-length': bytes.length });
    response.end(bytes);
  },
};
