/*
 * Passes a question through a chain of steps, each of which takes out or rewrites what the form
 * says the service won't accept. Calls, documents and pictures are dealt with first, then the
 * turns are ordered, and calls are put into the service's own form last.
 */
import { repeatCalls } from '../model_client/repeated_calls';
import { type CatalogModel, nameOfModel } from '../providers/scripted_models';
import { withoutDocuments } from './document_parts';
import { NO_FUNCTIONS } from './no_functions';
import { withoutPictures } from './pictures';
import type { Prompt, Question } from './question';
import { tellCalls, withoutCalls } from './repeated_answer';
import type { RequestForm } from './request_form';
import type { SmallerPictures } from './smaller_pictures';
import { takeTurns, withInstructions } from './turn_order';

/** Most services behind this protocol pass over documents that they don't take, without a word. */
const readsDocuments = (form: RequestForm, model: CatalogModel): boolean =>
  form.readsDocuments && (form.protocol !== 'openai-compatible' || model.readsDocuments === true);

/** The prompt in the form in which a model's service takes it. */
export async function fitPrompt(
  { messages, functions, signal, ...prefix }: Question,
  form: RequestForm,
  model: CatalogModel,
  smallerPictures: SmallerPictures,
): Promise<Prompt> {
  const { protocol, takesInstructions, takesFunctions, calls } = form;
  const isWithoutFunctions = !takesFunctions && functions.length > 0;
  const instructions = prefix.instructions + (isWithoutFunctions ? NO_FUNCTIONS : '');
  // Three cases: no functions at all, so the calls go; functions but no form for repeating calls,
  // so tellCalls rewrites them; otherwise they stay as they are until repeatCalls below.
  const known = !takesFunctions ? withoutCalls(messages) : calls ? messages : tellCalls(messages);
  const read = readsDocuments(form, model) ? known : withoutDocuments(known);
  const seen = withoutPictures(read, form.seesPictures ? form.refusedPictures : 'all');
  const shown = await smallerPictures.use(seen, form.mostPictureBytes, signal);
  // The instructions travel either within the messages or in their own field below, which is then
  // empty, so that they are never sent twice.
  const turns = takesInstructions ? takeTurns(shown) : withInstructions(shown, instructions);
  return {
    instructions: takesInstructions ? instructions : '',
    messages: calls ? repeatCalls(turns, { protocol, model: nameOfModel(model), form: calls }) : turns,
    functions: takesFunctions ? functions : [],
  };
}
