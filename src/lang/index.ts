/** Dictionaries: English at once, a further language's file (`de.ts`, `uk.ts` …) when it is chosen. */
import { i18n } from '../foundation/i18n';
import './en';

const files = import.meta.glob<{ default: Readonly<Record<string, string>> }>('./??.ts');

i18n.readFile = async (code) => (await files[`./${code}.ts`]?.())?.default;
