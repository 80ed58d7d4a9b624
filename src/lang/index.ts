/** Dictionaries: English and Chinese at once, a further language's file (`po/de.po`, `po/uk.po` …) when it is chosen. */
import { i18n } from '../foundation/i18n';
import './en';

const files = import.meta.glob<Readonly<Record<string, string>>>(['./po/*.po', '!./po/zh.po'], { import: 'default' });

i18n.readFile = async (code) => files[`./po/${code}.po`]?.();
