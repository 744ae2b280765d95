import type { Project } from '../../shared/api/project_records';
import { bridgeUnavailable, requestOperation, requireRequest } from './bridge_operation';
import { createFlights, withSingleFlightTimeout } from './shared_reads';

const projectLists = createFlights<Project[]>();

export async function listProjects(): Promise<Project[]> {
  return withSingleFlightTimeout(projectLists, 'listProjects', () => requireRequest('listProjects')());
}

export const registerProject = requestOperation('registerProject', bridgeUnavailable);
export const removeProject = requestOperation('removeProject', bridgeUnavailable);
/** Shows the system's dialog; null when the user closes it. */
export const chooseProjectDirectory = requestOperation('chooseProjectDirectory', bridgeUnavailable);
export const isDirectory = requestOperation('isDirectory', bridgeUnavailable);
export const associateDirectory = requestOperation('associateDirectory', bridgeUnavailable);
export const disassociateDirectory = requestOperation('disassociateDirectory', bridgeUnavailable);
export const setPrimaryDirectory = requestOperation('setPrimaryDirectory', bridgeUnavailable);
export const openPath = requestOperation('openPath', bridgeUnavailable);
