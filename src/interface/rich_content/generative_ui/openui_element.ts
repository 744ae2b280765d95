import type { ComponentType, ReactNode } from 'react';
import { type Expression, parseOpenUi, type Statements } from './openui_language';

/** A value of the markup: what a component gets for its props. */
export type OpenUiValue = string | number | boolean | null | readonly OpenUiValue[] | OpenUiElement;

export type OpenUiProps = Readonly<Record<string, OpenUiValue | undefined>>;

interface OpenUiElement {
  readonly definition: OpenUiDefinition;
  readonly props: OpenUiProps;
}

export interface OpenUiComponentProps {
  props: OpenUiProps;
  renderNode(node: OpenUiValue): ReactNode;
}

export interface OpenUiDefinition {
  name: string;
  /** In the order in which arguments are given; an exclamation mark stands behind those that must be there. */
  props: readonly string[];
  component: ComponentType<OpenUiComponentProps>;
}

/** Deeper than any card; a value that names itself ends here. */
const MAX_DEPTH = 32;
/** More than any card; lists that name each other a few times over would fill the memory. */
const MAX_VALUES = 10_000;

const findName = (text: string) => text.replace(/[_-]/g, '').toLowerCase();

export const isOpenUiElement = (value: OpenUiValue | undefined): value is OpenUiElement =>
  typeof value === 'object' && value !== null && 'definition' in value;

/** The value of the markup's `root`; null when it is missing or wrong. */
export function readOpenUiRoot(
  source: string,
  library: readonly OpenUiDefinition[],
  isOpen: boolean,
): OpenUiValue {
  const statements: Statements = parseOpenUi(source, isOpen);
  let count = 0;

  function evaluate(expression: Expression | undefined, depth = 0): OpenUiValue {
    count += 1;
    if (expression === undefined || expression === null || depth > MAX_DEPTH || count > MAX_VALUES)
      return null;
    if (typeof expression !== 'object') return expression;
    if ('reference' in expression) return evaluate(statements.get(expression.reference), depth + 1);
    if (!('call' in expression)) return expression.map((item) => evaluate(item, depth + 1));

    // Models write the name in any of its usual forms.
    const definition = library.find(({ name }) => findName(name) === findName(expression.call));
    if (!definition) return null;
    const props: Record<string, OpenUiValue> = {};
    for (const [index, written] of definition.props.entries()) {
      const name = written.replace('!', '');
      const value = evaluate(expression.arguments[index], depth + 1);
      if (value !== null) props[name] = value;
      else if (name !== written) return null;
    }
    return { definition, props };
  }

  return evaluate(statements.get('root'));
}
