/**
 * Builds the files of an Excel workbook that contain no sheet, style or chart, such as the list of its sheets, its
 * shared texts and its properties.
 */
import { XML_NAMESPACES, type XmlFragment, xml } from './xml';

const APP_NAME = 'Jovimar';
const FORMATS = 'application/vnd.openxmlformats';

export const XLSX_TYPE = `${FORMATS}-officedocument.spreadsheetml.sheet`;

function createPartKind(link: string, type: string): { link: string; type: string } {
  return { link: `${XML_NAMESPACES.links}/${link}`, type: `${FORMATS}-officedocument.${type}+xml` };
}

/** The types of files in a workbook, each with its relationship type and its content type. */
const KINDS = {
  workbook: createPartKind('officeDocument', 'spreadsheetml.sheet.main'),
  sheet: createPartKind('worksheet', 'spreadsheetml.worksheet'),
  styles: createPartKind('styles', 'spreadsheetml.styles'),
  strings: createPartKind('sharedStrings', 'spreadsheetml.sharedStrings'),
  drawing: createPartKind('drawing', 'drawing'),
  chart: createPartKind('chart', 'drawingml.chart'),
  app: createPartKind('extended-properties', 'extended-properties'),
  core: {
    link: `${XML_NAMESPACES.package}/relationships/metadata/core-properties`,
    type: `${FORMATS}-package.core-properties+xml`,
  },
};

export type PackagePart = readonly [kind: keyof typeof KINDS, path: string];

/** Builds the relationships of a file to others. Their ids are "rId1", "rId2" and so on, in the order of `targets`. */
export function buildRelationshipsXml(targets: readonly PackagePart[]): XmlFragment {
  const links = targets.map(
    ([what, path], i) => xml`<Relationship Id="rId${i + 1}" Type="${KINDS[what].link}" Target="${path}"/>`,
  );
  return xml`<Relationships xmlns="${XML_NAMESPACES.package}/relationships">${links}</Relationships>`;
}

export function buildContentTypesXml(parts: readonly PackagePart[]): XmlFragment {
  return xml`<Types xmlns="${XML_NAMESPACES.package}/content-types">
    <Default Extension="rels" ContentType="${FORMATS}-package.relationships+xml"/>
    <Default Extension="xml" ContentType="application/xml"/>
    ${parts.map(([what, path]) => xml`<Override PartName="/${path}" ContentType="${KINDS[what].type}"/>`)}
  </Types>`;
}

export function buildCorePropertiesXml(now: Date): XmlFragment {
  const moment = now.toISOString().replace(/\.\d+/, '');
  return xml`<cp:coreProperties xmlns:cp="${XML_NAMESPACES.package}/metadata/core-properties"
    xmlns:dc="http://purl.org/dc/elements/1.1/" xmlns:dcterms="http://purl.org/dc/terms/"
    xmlns:dcmitype="http://purl.org/dc/dcmitype/" xmlns:xsi="http://www.w3.org/2001/XMLSchema-instance">
    <dc:title>${APP_NAME}</dc:title><dc:creator>${APP_NAME}</dc:creator>
    <dcterms:created xsi:type="dcterms:W3CDTF">${moment}</dcterms:created>
    <dcterms:modified xsi:type="dcterms:W3CDTF">${moment}</dcterms:modified>
  </cp:coreProperties>`;
}

export function buildAppPropertiesXml(): XmlFragment {
  return xml`<Properties xmlns="${XML_NAMESPACES.office}/extended-properties"><Application>${APP_NAME}</Application></Properties>`;
}

/** `printTitles` has, for each sheet, the rows and columns to repeat on every printed page, or null. */
export function buildWorkbookXml(names: readonly string[], printTitles: readonly (string | null)[]): XmlFragment {
  const repeated = printTitles.flatMap((printTitle, i) =>
    printTitle ? xml`<definedName name="_xlnm.Print_Titles" localSheetId="${i}">${printTitle}</definedName>` : [],
  );
  return xml`<workbook xmlns="${XML_NAMESPACES.sheet}" xmlns:r="${XML_NAMESPACES.links}">
    <bookViews><workbookView xWindow="0" yWindow="0" windowWidth="28800" windowHeight="15000" activeTab="0"/></bookViews>
    <sheets>${names.map((name, i) => xml`<sheet name="${name}" sheetId="${i + 1}" r:id="rId${i + 1}"/>`)}</sheets>
    ${repeated.length > 0 && xml`<definedNames>${repeated}</definedNames>`}
    <calcPr calcId="191029" fullCalcOnLoad="1"/>
  </workbook>`;
}

export function buildSharedStringsXml(texts: readonly string[]): XmlFragment {
  return xml`<sst xmlns="${XML_NAMESPACES.sheet}" count="${texts.length}" uniqueCount="${texts.length}">
    ${texts.map((text) => xml`<si><t xml:space="preserve">${text}</t></si>`)}
  </sst>`;
}
