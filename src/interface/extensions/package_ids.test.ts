/*
 * Pins down how the spellings of a package id compare and convert, and which package a resource
 * reference belongs to.
 */
import { expect, it } from 'vitest';
import { isCorePackage, packageKey } from '../../shared/package_ids';
import { qualifyResourceId, resourceOwnerPackage, sameCoordinate, slashPackageId } from './package_ids';

it('takes every spelling of a package for the same one, and a version for another thing', () => {
  expect(
    ['@Tessarin/Core@0.1.1', '@tessarin.core', ' @tessarin/core ', '@tessarin.core.extra'].map(isCorePackage),
  ).toEqual([true, true, true, false]);
  expect(['', '@a.b@1.2', 'plain/name'].map(packageKey)).toEqual(['', '@a.b', 'plain.name']);
  expect(['@a.b.c', '@a/b.c', 'a.b'].map(slashPackageId)).toEqual(['@a/b.c', '@a/b.c', 'a.b']);
  expect(sameCoordinate('@tessarin/core', '@tessarin.core')).toBe(true);
  expect(sameCoordinate('@a.b@1', '@A/b@1')).toBe(true);
  expect(sameCoordinate('@a.b', '@a.b@1')).toBe(false);
});

it.each([
  ['cutloom', '@a/b/cutloom', ''],
  ['@a.b:x.y', '@a.b:x.y', '@a/b'],
  ['@a/b/x.y', '@a/b/x.y', '@a/b'],
  ['@other.b:x', undefined, '@other/b'],
  ['x/y', undefined, ''],
  ['', undefined, ''],
])('finds the package of the resource %j', (reference, wholeId, owner) => {
  expect(qualifyResourceId('@a.b', reference)).toBe(wholeId);
  expect(resourceOwnerPackage(reference)).toBe(owner);
});
