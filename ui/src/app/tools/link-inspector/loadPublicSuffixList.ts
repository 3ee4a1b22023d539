import listUrl from '../../../../assets/public_suffix_list.dat?url';
import { fetchAsset, loadOnce } from '../loadOnce.ts';
import { parsePublicSuffixList } from './engine/publicSuffixList.ts';

/** The list is of August 2026. Its header says where to get a newer one; run the tests of this folder with it. */
export const loadPublicSuffixList = loadOnce(async () => {
  const response = await fetchAsset(listUrl);
  return parsePublicSuffixList(await response.text());
});
