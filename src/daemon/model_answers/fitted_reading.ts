/*
 * Builds the reading for one model out of a question, guided by the manners of its service. The
 * messages go through one replacement after another, and each step works on the result of the one
 * before. Only the shrinking of pictures is awaited, and it alone gets the question's signal.
 */
import { repeatCalls } from '../model_client/repeated_calls';
import { type CatalogModel, nameOfModel } from '../providers/scripted_models';
import { withoutDocuments } from './document_parts';
import type { Manners } from './manners';
import { NO_FUNCTIONS } from './no_functions';
import { withoutPictures } from './pictures';
import type { Question, Reading } from './question';
import { tellCalls, withoutCalls } from './repeated_answer';
import type { SmallerPictures } from './smaller_pictures';
import { takeTurns, withInstructions } from './turn_order';

/** Most services behind this protocol pass over documents that they don't take, without a word. */
const readsDocuments = (manners: Manners, model: CatalogModel): boolean =>
  manners.readsDocuments && (manners.protocol !== 'openai-compatible' || model.readsDocuments === true);

/** What a model is to read, in the form in which its service takes it. */
export async function fitReading(
  { messages, functions, signal, ...told }: Question,
  manners: Manners,
  model: CatalogModel,
  smallerPictures: SmallerPictures,
): Promise<Reading> {
  const { protocol, takesInstructions, takesFunctions, calls } = manners;
  // The extra words are added only when the question came with functions that the service can't be
  // given; a question without functions keeps its instructions unchanged.
  const isWithoutFunctions = !takesFunctions && functions.length > 0;
  const instructions = told.instructions + (isWithoutFunctions ? NO_FUNCTIONS : '');
  const known = !takesFunctions ? withoutCalls(messages) : calls ? messages : tellCalls(messages);
  const read = readsDocuments(manners, model) ? known : withoutDocuments(known);
  // Pictures are taken out before any are made smaller, so no work is spent on those that won't be
  // sent: 'all' for a service that sees none, otherwise those it has refused.
  const seen = withoutPictures(read, manners.seesPictures ? manners.refusedPictures : 'all');
  const shown = await smallerPictures.use(seen, manners.mostPictureBytes, signal);
  const turns = takesInstructions ? takeTurns(shown) : withInstructions(shown, instructions);
  return {
    instructions: takesInstructions ? instructions : '',
    messages: calls ? repeatCalls(turns, { protocol, model: nameOfModel(model), form: calls }) : turns,
    functions: takesFunctions ? functions : [],
  };
}
